import { z } from 'zod'

export const ImageGenerationModelSchema = z.object({ provider: z.string(), modelId: z.string() })

export const ImageGenerationStatusSchema = z.enum(['pending', 'generating', 'done', 'error'])

/** The tool call that asked for the images. */
export const ImageGenerationSourceSchema = z.object({
  type: z.literal('parlane_cli'),
  sessionId: z.string(),
  toolCallId: z.string(),
})

/** One request for images and what came of it. Images are storage keys. */
export const ImageGenerationSchema = z.object({
  id: z.string(),
  prompt: z.string(),
  referenceImages: z.array(z.string()),
  generatedImages: z.array(z.string()),
  generatedImageThumbnails: z.array(z.string()).optional(),
  /** Milliseconds since the epoch. */
  createdAt: z.number(),
  model: ImageGenerationModelSchema,
  dalleStyle: z.enum(['vivid', 'natural']).optional(),
  imageGenerateNum: z.number().optional(),
  status: ImageGenerationStatusSchema,
  /** The requests that this one was derived from. */
  parentIds: z.array(z.string()).optional(),
  error: z.string().optional(),
  errorCode: z.union([z.number(), z.string()]).optional(),
  errorItemUuid: z.string().optional(),
  /** The remote task that is asked for progress. */
  taskId: z.string().optional(),
  /** So many of the images were there before that task. It only makes what was missing. */
  earlierImageCount: z.number().optional(),
  aspectRatio: z.string().optional(),
  source: ImageGenerationSourceSchema.optional(),
})
export type ImageGeneration = z.infer<typeof ImageGenerationSchema>
