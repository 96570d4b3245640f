import { z } from 'zod'
import { lenient } from '../../../shared/lenient'
import { ImageSourceSchema } from '../../../shared/session/session'

/** A persona that chats begin with. What else is known of it stays with it. */
export const CopilotSchema = z.looseObject({
  id: z.string().min(1).max(200),
  name: z.string().max(1000).catch(''),
  prompt: z.string(),
  description: z.string().optional().catch(undefined),
  avatar: ImageSourceSchema.optional().catch(undefined),
  picUrl: z.string().optional().catch(undefined),
  backgroundImage: ImageSourceSchema.optional().catch(undefined),
  tags: lenient(z.array(z.string())),
  screenshots: lenient(z.array(ImageSourceSchema)),
  /** Others have written its prompt: whatever a chat with it could do to people is asked for. */
  isToldByOthers: z.boolean().optional().catch(true),
  starred: z.boolean().optional().catch(undefined),
  createdAt: z.number().optional().catch(undefined),
  updatedAt: z.number().optional().catch(undefined),
})
export type Copilot = z.infer<typeof CopilotSchema>
