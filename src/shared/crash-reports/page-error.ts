import { z } from 'zod'

const Texts = z.record(z.string(), z.string())

/** A failure of the page, as it hands it to the main process, which sends it or not. */
export const PageErrorSchema = z.object({
  name: z.string(),
  message: z.string(),
  stack: z.string(),
  domain: z.string(),
  operation: z.string(),
  priority: z.enum(['critical', 'high', 'normal']),
  handled: z.boolean(),
  tags: Texts,
  extras: z.record(z.string(), z.unknown()),
  /** The components around a part of the screen that could not be drawn. */
  componentStack: z.string().optional(),
})

export type PageError = z.infer<typeof PageErrorSchema>
