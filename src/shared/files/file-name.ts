/** They have the rest of a line run the other way: "bill\u202efdp.exe" is read as "billexe.pdf". */
const DIRECTIONS = /[\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/g

/** The name of a file as people can rely on it. */
export const withoutDirections = (name: string) => name.replace(DIRECTIONS, '')
