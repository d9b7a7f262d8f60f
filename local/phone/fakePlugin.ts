export interface ListenerHandle {
  remove(): Promise<void>
}

/**
 * What all stand-ins of phone plugins share: a log of their calls, answers that can come late or be
 * refused, and events that a test sends.
 */
export class FakePlugin<Events extends object> {
  readonly calls: { method: string; options: unknown }[] = []
  private readonly listeners = new Map<keyof Events, Set<(payload: never) => void>>()
  private readonly refusals = new Map<string, unknown[]>()
  private readonly gates = new Map<string, Promise<void>>()

  /** The next call of the method fails with this. */
  refuse(method: string, error: unknown): void {
    this.refusals.set(method, [...(this.refusals.get(method) ?? []), error])
  }

  /** Calls of the method answer only after the returned function was called. */
  hold(method: string): () => void {
    let open = (): void => {}
    this.gates.set(
      method,
      new Promise((resolve) => {
        open = resolve
      }),
    )
    return () => {
      this.gates.delete(method)
      open()
    }
  }

  /** The options of every call of one method, in order. */
  callsOf(method: string): unknown[] {
    return this.calls.filter((call) => call.method === method).map(({ options }) => options)
  }

  async addListener<Name extends keyof Events>(
    event: Name,
    listener: (payload: Events[Name]) => void,
  ): Promise<ListenerHandle> {
    await this.answer('addListener', event, () => undefined)
    const listeners = this.listeners.get(event) ?? new Set()
    this.listeners.set(event, listeners.add(listener as (payload: never) => void))
    return { remove: async () => void listeners.delete(listener as (payload: never) => void) }
  }

  listenerCount(): number {
    return [...this.listeners.values()].reduce((sum, { size }) => sum + size, 0)
  }

  emit<Name extends keyof Events>(event: Name, payload: Events[Name]): void {
    for (const listener of this.listeners.get(event) ?? []) listener(payload as never)
  }

  protected async answer<T>(method: string, options: unknown, reply: () => T): Promise<T> {
    this.calls.push({ method, options })
    const [refusal, ...later] = this.refusals.get(method) ?? []
    this.refusals.set(method, later)
    await this.gates.get(method)
    if (refusal !== undefined) throw refusal
    return reply()
  }
}

/** An error as the bridge to native code builds them. */
export const nativeError = (code: string, data?: object): Error =>
  Object.assign(new Error(`native: ${code}`), { code, data })
