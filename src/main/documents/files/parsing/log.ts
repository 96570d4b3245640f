/*
 * Gives the parsers one shared logger under the name file-parser.
 */
import { getLogger } from '../../../logging/logger'

export const log = getLogger('file-parser')
