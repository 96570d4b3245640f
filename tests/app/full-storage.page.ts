/*
 * Puts one LocalValues on the page's global object, where tests can call it.
 */
import { LocalValues } from '../../src/renderer/platform/storage/local-values/local-values'

Object.assign(globalThis, { values: new LocalValues() })
