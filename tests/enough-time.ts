/**
 * For tests of time limits. On a busy machine a program may take seconds to say its first words, so it is tried again with
 * more time until they are there.
 */
export async function giveEnoughTime<Result>(
  run: (milliseconds: number) => Promise<Result>,
  hasBegun: (result: Result) => boolean,
): Promise<Result> {
  for (let limit = 300; ; limit *= 3) {
    const result = await run(limit)
    if (hasBegun(result) || limit > 5000) return result
  }
}
