/** Resolves with the time that the next frame takes, once it has been painted. */
export function paintFrame(): Promise<number> {
  return new Promise((resolve) => {
    requestAnimationFrame(() => {
      const begin = performance.now()
      const { port1, port2 } = new MessageChannel()
      port1.addEventListener('message', () => {
        port1.close()
        resolve(performance.now() - begin)
      })
      port1.start()
      port2.postMessage(null)
    })
  })
}
