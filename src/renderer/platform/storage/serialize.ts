/** Makes the text of a value; a value that has none fails with the name of its key. */
export function serialize<Text>(key: string, write: () => Text): Text {
  try {
    return write()
  } catch (error) {
    const reason = error instanceof Error ? error.message : String(error)
    throw new Error(`Failed to serialize value for key "${key}": ${reason}`, { cause: error })
  }
}
