/** Where the tokens of the e-mail sign-in are kept. */
export const AUTH_INFO_PERSIST_KEY = 'parlane-ai-auth-info'
export const AUTH_INFO_PERSIST_VERSION = 0
