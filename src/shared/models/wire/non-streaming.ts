// When the user turns streaming off, the SDK's stream is made from one whole reply.
import type { LanguageModelV4, LanguageModelV4Content, LanguageModelV4Middleware } from '@ai-sdk/provider'
import { simulateStreamingMiddleware, wrapLanguageModel } from 'ai'

export function wrapOpenAICompatibleNonStreamingModel(model: LanguageModelV4): LanguageModelV4 {
  const ordered = wrapLanguageModel({ model, middleware: normalizeOpenAICompatibleNonStreamingReasoningMiddleware() })
  return wrapLanguageModel({ model: ordered, middleware: simulateStreamingMiddleware() })
}

export function normalizeOpenAICompatibleNonStreamingReasoningMiddleware(): LanguageModelV4Middleware {
  return {
    specificationVersion: 'v4',
    async wrapGenerate({ doGenerate }) {
      const result = await doGenerate()
      const content = normalizeOpenAICompatibleNonStreamingContent(result.content)
      return content === result.content ? result : { ...result, content }
    },
  }
}

/** The SDK puts the answer before the reasoning that led to it. */
export function normalizeOpenAICompatibleNonStreamingContent(
  content: LanguageModelV4Content[],
): LanguageModelV4Content[] {
  const [first, second] = content
  if (content.length !== 2 || first?.type !== 'text' || second?.type !== 'reasoning') return content
  return [second, first]
}
