/*
 * Describes AWS Bedrock as a provider reached through a region, not an `apiHost`, with a starting
 * list of Claude and Nova models.
 */
import { chatModel } from '../model-entries'
import type { BuiltInProvider } from '../provider-definition'

/**
 * The `us.` prefix is part of the id and marks Bedrock's cross-region profiles for the US, so
 * these ids go with the default region `us-east-1`. Where the limits are left open, `undefined`
 * fills both places so that the name stays the fifth argument.
 */
const models = [
  chatModel(
    'us.anthropic.claude-opus-5',
    ['vision', 'tool_use', 'reasoning'],
    1_000_000,
    128_000,
    'Claude Opus 5 (US)',
  ),
  chatModel(
    'us.anthropic.claude-sonnet-5',
    ['vision', 'tool_use', 'reasoning'],
    1_000_000,
    128_000,
    'Claude Sonnet 5 (US)',
  ),
  chatModel(
    'us.anthropic.claude-sonnet-4-5-20250929-v1:0',
    ['vision', 'tool_use', 'reasoning'],
    200_000,
    64_000,
    'Claude Sonnet 4.5 (US)',
  ),
  chatModel(
    'us.anthropic.claude-haiku-4-5-20251001-v1:0',
    ['vision', 'tool_use'],
    200_000,
    64_000,
    'Claude Haiku 4.5 (US)',
  ),
  chatModel(
    'us.amazon.nova-2-lite-v1:0',
    ['vision', 'tool_use', 'reasoning'],
    undefined,
    undefined,
    'Amazon Nova 2 Lite (US)',
  ),
  chatModel('us.amazon.nova-pro-v1:0', ['vision', 'tool_use'], 300_000, 5120, 'Amazon Nova Pro (US)'),
  chatModel('us.amazon.nova-lite-v1:0', ['vision', 'tool_use'], 300_000, 5120, 'Amazon Nova Lite (US)'),
]

export const bedrock = {
  id: 'bedrock',
  name: 'AWS Bedrock',
  type: 'claude',
  urls: { website: 'https://aws.amazon.com/bedrock/', docs: 'https://docs.aws.amazon.com/bedrock/' },
  defaultSettings: { region: 'us-east-1', models },
} satisfies BuiltInProvider
