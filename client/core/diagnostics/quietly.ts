/** Diagnostics are best effort: what goes wrong while reporting must never reach the one who reports. */
export function quietly<T>(run: () => T, otherwise: T): T {
  try {
    return run()
  } catch {
    // The record is lost, the caller goes on.
    return otherwise
  }
}
