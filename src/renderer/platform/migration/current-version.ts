/** Of the stored data. A store of a lower one is brought forward before anybody reads it. */
export const CurrentVersion = 15
