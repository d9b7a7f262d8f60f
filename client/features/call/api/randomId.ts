/** Pages that are not served securely have no UUIDs. */
export const randomId = (): string =>
  typeof crypto.randomUUID === 'function' ? crypto.randomUUID() : String(Math.random())
