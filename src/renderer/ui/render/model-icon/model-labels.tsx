import { Badge } from '@mantine/core'

/** Names of tiers, the same in every language. */
const KNOWN = { pro: 'Pro', new: 'New' } as const

/** What a provider's list says of a model beside its name. */
export function ModelLabels({ labels }: { labels: readonly string[] }) {
  return (['pro', 'new'] as const)
    .filter(label => labels.includes(label))
    .map(label => (
      <Badge key={label} size="xs" className="shrink-0">
        {KNOWN[label]}
      </Badge>
    ))
}
