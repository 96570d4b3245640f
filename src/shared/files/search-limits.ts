/** A search ends with this many matches. */
export const SEARCH_MAX_RESULTS = 100
export const SEARCH_MAX_MATCHES_PER_FILE = 50
