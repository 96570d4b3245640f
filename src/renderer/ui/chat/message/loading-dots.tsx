import { memo } from 'react'

/** Three dots that bounce in turn, in a reply that has nothing to show yet. */
export const Loading = memo(() => (
  <span aria-hidden className="inline-flex items-end gap-1 py-1.5">
    {[-300, -150, 0].map(delay => (
      <span
        key={delay}
        className="size-1.5 animate-bounce rounded-full bg-current opacity-60 motion-reduce:animate-none"
        style={{ animationDelay: `${delay}ms` }}
      />
    ))}
  </span>
))
Loading.displayName = 'Loading'
