/** A longer file goes to the model as a preview; its file tools read the rest. */
export const MAX_INLINE_FILE_LINES = 500
export const PREVIEW_LINES = 100
