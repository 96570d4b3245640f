/** A figure with what it counts above it. */
export const Metric = ({ label, value }: { label: string; value: number | string }) => (
  <div className="flex flex-col rounded-md border border-line p-4">
    <span className="text-xs font-bold text-tint-tertiary uppercase">{label}</span>
    <span className="text-xl font-bold">{value}</span>
  </div>
)
