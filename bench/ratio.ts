/** One figure of a benchmark: our time divided by a floor measured in the same run. */
export interface Ratio {
  name: string
  ratio: number
  /** The most that we are content with. */
  limit?: number
  detail?: string
}
