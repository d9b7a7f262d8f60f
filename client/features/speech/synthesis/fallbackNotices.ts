/** A backup voice is announced once, however many players meet the same incident. */

export interface ProviderFallback {
  applied: boolean
  active?: boolean
  reason?: string
  requestedProvider?: string
}

export class TtsProviderFallbackNoticeRegistry {
  private readonly incidents = new Map<object, string>()

  /** True when this owner is the first of a new incident. */
  update(owner: object, { applied, active, reason = '', requestedProvider }: ProviderFallback): boolean {
    const isActive = active ?? (applied && /^(user|region)_/.test(reason))
    if (!isActive) this.release(owner)
    if (!isActive || !applied) return false
    const incident = requestedProvider?.trim().toLowerCase() || 'unknown'
    const isKnown = [...this.incidents.values()].includes(incident)
    this.incidents.set(owner, incident)
    return !isKnown
  }

  release(owner: object): void {
    this.incidents.delete(owner)
  }
}
