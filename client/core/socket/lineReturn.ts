/** Calls back when a lost line may be there again: the network returns, or the user comes back to the page. */
export function watchLineReturn(onReturn: () => void): () => void {
  const onVisible = (): void => {
    if (!document.hidden) onReturn()
  }
  window.addEventListener('online', onReturn)
  document.addEventListener('visibilitychange', onVisible)
  return () => {
    window.removeEventListener('online', onReturn)
    document.removeEventListener('visibilitychange', onVisible)
  }
}
