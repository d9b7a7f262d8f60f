/** The shortest way from a worklet to a socket: what comes in at the port goes out at once. */
self.addEventListener('message', ({ data }: MessageEvent<{ socketUrl: string; port: MessagePort }>) => {
  const socket = new WebSocket(data.socketUrl)
  socket.addEventListener('message', (event) => self.postMessage(event.data))
  socket.addEventListener('open', () => {
    data.port.addEventListener('message', (event) => socket.send(event.data))
    data.port.start()
    self.postMessage('open')
  })
})
