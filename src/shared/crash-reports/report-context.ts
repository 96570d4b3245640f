interface Context {
  tags: Record<string, string>
  extras: Record<string, unknown>
}

interface Scope {
  setTag(name: string, value: string): void
  setExtra(name: string, value: unknown): void
}

/** What reports say of the place where something failed. */
export class ReportContext {
  current: Context = { tags: {}, extras: {} }

  /** Tags and extras hold for what is captured inside the callback. */
  withScope(callback: (scope: Scope) => void): void {
    const outer = this.current
    const inner = { tags: { ...outer.tags }, extras: { ...outer.extras } }
    this.current = inner
    try {
      callback({
        setTag: (name, value) => {
          inner.tags[name] = value
        },
        setExtra: (name, value) => {
          inner.extras[name] = value
        },
      })
    } finally {
      this.current = outer
    }
  }
}
