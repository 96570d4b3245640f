/** Something is at work. */
export function ToolCallRunningDots() {
  // Each dot starts its pulse 150 ms after the one before, and screen readers skip all three.
  return (
    <span aria-hidden className="inline-flex shrink-0 gap-0.5">
      {[0, 150, 300].map(delay => (
        <span
          key={delay}
          className="size-1.25 animate-pulse rounded-full bg-tint-brand"
          style={{ animationDelay: `${delay}ms` }}
        />
      ))}
    </span>
  )
}
