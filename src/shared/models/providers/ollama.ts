import type { ToolUseScope } from '../../session/model-call-result'
import { OpenAICompatible } from './openai-compatible'

/** Models on the user's own machine. People add them by name, which tells what most of them can do. */
export class Ollama extends OpenAICompatible {
  override isSupportVision(): boolean {
    return startsWithAny(this.modelId, SEEING_MODELS) || super.isSupportVision()
  }

  override isSupportToolUse(scope?: ToolUseScope): boolean {
    return startsWithAny(this.modelId, MODELS_WITH_TOOLS) || super.isSupportToolUse(scope)
  }
}

const startsWithAny = (modelId: string, beginnings: string[]) => beginnings.some(text => modelId.startsWith(text))

const SEEING_MODELS = ['gemma3', 'llava', 'llama3.2-vision', 'moondream', 'bakllava', 'granite3.2-vision', 'qwen3']

const MODELS_WITH_TOOLS = [
  'qwq',
  'llama3.3',
  'llama3.2',
  'llama3.1',
  'mistral',
  'mixtral',
  'qwen2',
  'qwen3',
  'smollm2',
  'command-r',
  'hermes3',
]
