import type { ToolSet } from 'ai'
import { mapValues } from 'es-toolkit'
import type { ModelObject } from '../../../shared/models/providers/model-object'
import { supportsToolResultImages } from '../../core/agent-texts/view-image'
import { findBuiltinServer } from './builtin-servers'
import { mcpController } from './mcp-controller'

type ServerTool = ToolSet[string]
type ModelOutput = Awaited<ReturnType<NonNullable<ServerTool['toModelOutput']>>>
type ToModelOutput = (call: {
  toolCallId: string
  input: unknown
  output: unknown
}) => PromiseLike<ModelOutput> | ModelOutput

const UNSEEN_PICTURE = '[The tool returned a picture, which you cannot see.]'

/** The tools of all servers that run, fit for this model. */
export function offerServerTools(model: ModelObject): ToolSet {
  const tools = mcpController.getAvailableTools()
  return model.isSupportVision() && supportsToolResultImages(model.apiStyle) ? tools : mapValues(tools, withoutPictures)
}

/** Whether some of them come from a server that people have set up themselves. */
export const hasToolsOfOthers = (): boolean =>
  mcpController.listServersWithTools().some(id => findBuiltinServer(id) === undefined)

/** Where a request has no place for them they would go out as text, with a million letters for a screenshot. */
function withoutPictures(tool: ServerTool): ServerTool {
  const toModelOutput: ToModelOutput | undefined = tool.toModelOutput
  if (!toModelOutput) return tool
  const hide: ToModelOutput = async call => hidePictures(await toModelOutput(call))
  return { ...tool, toModelOutput: hide }
}

function hidePictures(output: ModelOutput): ModelOutput {
  if (output.type !== 'content') return output
  const value = output.value.map(part =>
    part.type === 'image-data' ? { type: 'text' as const, text: UNSEEN_PICTURE } : part,
  )
  return { ...output, value }
}
