import { createTurns } from '../../../shared/turns'

/**
 * For changes that build on what a file holds: they wait for each other, whichever tool makes them. The key is the file's
 * path without links.
 */
export const changeInTurn = createTurns()
