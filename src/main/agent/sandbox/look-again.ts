interface Answer<Result> {
  time: number
  result: Promise<Result>
}

/**
 * Remembers what a slow look at a place has found. Only the first one is waited for: from then on the latest answer comes at
 * once, and one that is old has the next look made beside it.
 */
export function lookAgain<Place extends string[], Result>(
  look: (...place: Place) => Promise<Result>,
  oldAfter: number,
): (...place: Place) => Promise<Result> {
  const answers = new Map<string, Answer<Result>>()
  return (...place) => {
    const key = place.join('\0')
    const known = answers.get(key)
    if (known && Date.now() - known.time < oldAfter) return known.result
    const answer = { time: Date.now(), result: look(...place) }
    if (!known) answers.set(key, answer)
    else {
      known.time = answer.time // one look at a time
      answer.result.then(
        () => answers.set(key, answer),
        () => {}, // the latest answer stays
      )
    }
    return (known ?? answer).result
  }
}
