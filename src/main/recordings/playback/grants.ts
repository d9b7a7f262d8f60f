/**
 * The private scheme. An address names a grant, not a recording: it serves the one file that was opened for
 * it, and is worthless once it is revoked. A window has one grant at a time.
 */
import { randomUUID } from 'node:crypto'
import { RECORDING_SCHEME } from '@shared/recordingStorage'
import { fieldsOf } from '@shared/util/record'
import { PIECE_BYTES } from '../disk/frozenReader'
import { logFailure, RecordingError } from '../errors'
import type { RecordingStorage } from '../storage'
import { type ByteRange, byteRange } from './byteRange'
import type { OpenedRecording } from './openAudio'

const HOST = 'audio'

/**
 * scope is kept beside the key it gave, so that each request can work the key out again. streams
 * holds the bodies still being sent; one that is no longer in it must not be written to.
 */
interface Grant extends OpenedRecording {
  scope: unknown
  key: string
  owner: number
  streams: Set<ReadableStreamDefaultController<Uint8Array>>
}

const refusal = (status: number, headers?: HeadersInit): Response => new Response(null, { status, headers })

function streamOf({ frozen, streams }: Grant, { start, end }: ByteRange): ReadableStream<Uint8Array> {
  const pieces = frozen.stream(start, end)
  let own: ReadableStreamDefaultController<Uint8Array>
  // The queue is measured in bytes: pull is called for more only while less than PIECE_BYTES lies
  // unread.
  return new ReadableStream<Uint8Array>(
    {
      // start runs inside the constructor, so own is set before the first pull.
      start: (controller) => void streams.add((own = controller)),
      async pull() {
        // Throwing again makes the stream fail, so that a short body isn't taken for a whole one.
        const piece = await pieces.next().catch((error: unknown) => {
          streams.delete(own)
          throw error
        })
        // The stream may have been revoked or cancelled during the read, and enqueue would then
        // throw.
        if (!streams.has(own)) return
        if (!piece.done) return own.enqueue(piece.value)
        streams.delete(own)
        own.close()
      },
      cancel: () => void streams.delete(own),
    },
    new ByteLengthQueuingStrategy({ highWaterMark: PIECE_BYTES }),
  )
}

function serve(grant: Grant, request: Request): Response {
  const { size, mimeType } = grant.frozen
  const asked = request.headers.get('range')
  const range = asked === null ? { start: 0, end: size - 1 } : byteRange(asked, size)
  if (!range) return refusal(416, { 'Content-Range': `bytes */${size}` })
  // HEAD gets the same headers but opens no stream. With both ends included, 40-47 has a length of
  // 8.
  return new Response(request.method === 'HEAD' ? null : streamOf(grant, range), {
    status: asked === null ? 200 : 206,
    headers: {
      'Accept-Ranges': 'bytes',
      'Content-Type': mimeType,
      'Content-Length': String(range.end - range.start + 1),
      'Cache-Control': 'no-store',
      'Access-Control-Allow-Origin': '*',
      ...(asked !== null && { 'Content-Range': `bytes ${range.start}-${range.end}/${size}` }),
    },
  })
}

export class RecordingPlaybackGrants {
  /**
   * Raised by each revoke, so that an authorize still under way can tell that it was overtaken.
   * Its own revoke enters the window here, which lets a revoke of all windows reach it before it
   * has a grant.
   */
  private readonly generations = new Map<number, number>()
  private readonly grants = new Map<string, Grant>()

  constructor(private readonly service: Pick<RecordingStorage, 'openAudio' | 'scopeKey'>) {}

  async authorize(scope: unknown, id: unknown, owner: number): Promise<string> {
    const key = this.service.scopeKey(scope)
    // revoke raises the number before its first await, so the next line reads the number of this
    // very call. Two calls in a row get 1 and 2, and the first then finds 2 and gives up.
    const revoked = this.revoke(owner)
    const generation = this.generations.get(owner)
    await revoked
    const opened = await this.service.openAudio(scope, id)
    if (this.generations.get(owner) !== generation) {
      // Nobody else knows of this file yet; left open, it would hold up the recording's deletion.
      await opened.close()
      throw new RecordingError('Recording authorization revoked')
    }
    const grantId = randomUUID()
    this.grants.set(grantId, { ...opened, scope: { ...fieldsOf(scope) }, key, owner, streams: new Set() })
    return `${RECORDING_SCHEME}://${HOST}/${grantId}`
  }

  /** Without an owner those of all windows, without ids those of all recordings. It never fails. */
  async revoke(owner?: number, ids?: readonly unknown[]): Promise<void> {
    // This happens with ids too, as a file still being opened has no grant whose id could be
    // compared.
    for (const one of owner === undefined ? this.generations.keys() : [owner]) {
      this.generations.set(one, (this.generations.get(one) ?? 0) + 1)
    }
    const closing: Promise<void>[] = []
    for (const [grantId, grant] of this.grants) {
      if ((owner !== undefined && grant.owner !== owner) || (ids && !ids.includes(grant.row.id))) continue
      // Everything up to the closing runs without a wait, so the address is refused at once, and
      // running bodies fail before their file is closed.
      this.grants.delete(grantId)
      for (const stream of grant.streams) stream.error(new RecordingError('Recording authorization revoked'))
      grant.streams.clear()
      closing.push(grant.close())
    }
    await Promise.all(closing)
  }

  handle(request: Request): Response {
    try {
      const { host, pathname, search } = new URL(request.url)
      const grant = host === HOST && !search ? this.grants.get(pathname.slice(1)) : undefined
      // The key is compared at every request: a grant of another scope key is refused but stays,
      // and serves again when the key returns. The method is looked at later, so a POST to an
      // unknown address gets 403, not 405.
      if (!grant || this.service.scopeKey(grant.scope) !== grant.key) return refusal(403)
      return request.method === 'GET' || request.method === 'HEAD' ? serve(grant, request) : refusal(405)
    } catch (error) {
      logFailure('A playback request was not answered')(error)
      return refusal(404)
    }
  }
}
