/** Checks and small operations on capture streams. */

/** Every track still delivers, and there is one. */
export function isLiveStream(stream: MediaStream | null | undefined): stream is MediaStream {
  const tracks = stream?.getTracks() ?? []
  return tracks.length > 0 && tracks.every((track) => track.readyState === 'live')
}

export function stopStream(stream: MediaStream | null | undefined): void {
  for (const track of stream?.getTracks() ?? []) track.stop()
}

export function sharesAudioTrack(one: MediaStream | null, other: MediaStream | null): boolean {
  const tracks = other?.getAudioTracks() ?? []
  return one?.getAudioTracks().some((track) => tracks.includes(track)) ?? false
}

/** The audio alone. Its video is stopped: nobody looks at it, and it costs the machine. */
export function keepAudioTracks(stream: MediaStream): MediaStream | null {
  for (const track of stream.getVideoTracks()) track.stop()
  const audio = stream.getAudioTracks()
  return audio.length > 0 ? new MediaStream(audio) : null
}
