// Reading a file's text on this machine: what the page asks for and what it learns.

/** The message box takes no larger files either. */
export const LOCAL_PARSER_MAX_PDF_FILE_SIZE = 50 * 1024 * 1024
export const LOCAL_PARSER_MAX_PDF_FILE_SIZE_LABEL = '50 MB'

export const LOCAL_PARSER_FILE_TOO_LARGE_ERROR = 'local_parser_file_too_large'
export const LOCAL_PARSER_PDF_PASSWORD_PROTECTED_ERROR = 'local_parser_pdf_password_protected'

/** Failures that people can do something about. All others reach the page without a code. */
export const KNOWN_LOCAL_PARSER_ERROR_CODES: ReadonlySet<string> = new Set([
  LOCAL_PARSER_FILE_TOO_LARGE_ERROR,
  LOCAL_PARSER_PDF_PASSWORD_PROTECTED_ERROR,
])

export type LocalParseResult =
  | {
      isSupported: true
      text: string
      /** The blob that was asked for holds it. */
      isStored?: boolean
    }
  | { isSupported: false; errorCode?: string }
