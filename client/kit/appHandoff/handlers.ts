/** What pages do before the browser leaves them for the app, such as closing a connection. */
const handlers = new Set<() => void>()

/** Returns its undo. */
export function registerBrowserAppHandoffHandler(handler: () => void): () => void {
  handlers.add(handler)
  return () => void handlers.delete(handler)
}

/** Nothing is awaited: the browser follows the link right after the click. */
export function runBrowserAppHandoffHandlers(): void {
  for (const handler of handlers) {
    try {
      handler()
    } catch (error) {
      console.error('[BrowserAppHandoff] Failed to prepare page handoff:', error)
    }
  }
}
