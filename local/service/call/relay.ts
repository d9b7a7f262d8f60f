/** Interprets a connected call: what one side says becomes text for both, and speech for the other. */
import type { TaskRequest } from '../../../src/shared/service/liveSocket'
import { Recogniser, type Result } from '../live/recogniser'
import { SCRIPT } from '../live/script'
import { LiveTask } from '../live/task'
import type { Sentence } from '../live/transcript'
import { encodeMp3, MP3_SAMPLE_RATE } from '../speech/mp3'
import { speak } from '../speech/synthesize'
import { putProfile, speakersOf } from '../speakers'
import { chargeTask } from '../usage/ledger'
import type { World } from '../world'
import type { Call } from './call'
import type { CallSide } from './side'

/** Odd on purpose: a real stream is not cut between samples either. */
const CHUNK_BYTES = 4801
/**
 * Converts the length of a frame into the time to charge: 3200 bytes are 0.1 seconds.
 */
const BYTES_PER_SECOND = 32_000
const SENTENCES_FOR_A_CLONE = 2
/**
 * The task's own handlers do nothing, since each side has its own recogniser that reports through
 * listenTo.
 */
const IGNORE = { onResult: () => undefined, onSentence: () => undefined }

async function speakTo(world: World, listener: CallSide, speaker: CallSide, text: string): Promise<void> {
  // Speech needs a chosen voice or a clone; otherwise the listener gets text alone.
  if (!speaker.voice && !speaker.isCloned) return
  const voiceKind = speaker.isCloned ? 'clone' : 'preset'
  const samples = await speak(world, { ...speaker.voice, voiceKind, text, language: listener.lang })
  // Counted once the speech is ready, so numbers follow the order of completion. All chunks of one
  // clip share its number.
  const seq = (listener.clips += 1)
  if (world.settings.calls === 'clips') {
    return listener.report('tts_audio', { audioDataBase64: (await encodeMp3(samples)).toString('base64') })
  }
  // The samples may be a window into a larger buffer, so offset and length must be passed along.
  const pcm = Buffer.from(samples.buffer, samples.byteOffset, samples.byteLength)
  // 10,000 bytes go out as 4801, 4801 and 398, and the last is marked final.
  for (let at = 0; at < pcm.length; at += CHUNK_BYTES) {
    const audio = pcm.toString('base64', at, at + CHUNK_BYTES)
    listener.report('tts_audio_chunk', {
      audio,
      sampleRate: MP3_SAMPLE_RATE,
      seq,
      final: at + CHUNK_BYTES >= pcm.length,
    })
  }
}

export function setCloned(call: Call, side: CallSide, isCloned: boolean): void {
  // Stops any countdown, even if the state stays as it is. The other side is told of real changes
  // only.
  side.sentencesToClone = null
  if (side.isCloned === isCloned) return
  side.isCloned = isCloned
  call.otherThan(side).tell('call_peer_clone_state', { state: isCloned ? 'ready' : 'off' })
}

export function setInstantClone(call: Call, isWanted: boolean): void {
  const { guest } = call
  if (!isWanted) setCloned(call, guest, false)
  else if (!guest.isCloned) guest.sentencesToClone ??= SENTENCES_FOR_A_CLONE
  guest.tell('call_clone_state', { state: guest.isCloned ? 'ready' : isWanted ? 'collecting' : 'off' })
}

function learnVoice(call: Call, side: CallSide): void {
  // Null means that nothing is being collected. From 2, the first sentence leaves 1 and returns;
  // the second reaches 0 and makes the clone.
  if (side.sentencesToClone === null || --side.sentencesToClone > 0) return
  setCloned(call, side, true)
  side.tell('call_clone_state', { state: 'ready' })
}

type Place = Pick<Sentence, 'sentenceId' | 'startMs'>

/** The record has the sentences of both sides in one row, as they began: on the screens they stand so too. */
function createPlaces(call: Call): (spokenMs: number) => Place {
  // Shared by both sides, so numbers run through the whole call. A sentence reported at 10,000 ms
  // after 3000 ms of speech began at 7000; if the one before is placed at 8000, it gets 8000 too,
  // and starts never run backwards.
  let last: Place = { sentenceId: 0, startMs: 0 }
  return (spokenMs) =>
    (last = {
      sentenceId: last.sentenceId + 1,
      startMs: Math.max(last.startMs, call.connectedMs - spokenMs),
    })
}

const SPEAKER_IDS = { host: '1', guest: '2' }

/** Each side plays its own part of the script. */
function listenTo(
  world: World,
  call: Call,
  speaker: CallSide,
  task: LiveTask,
  takePlace: (spokenMs: number) => Place,
): Recogniser {
  const listener = call.otherThan(speaker)
  // The place of the sentence under way, held from its first result until its translation is
  // complete.
  let place: Place | null = null

  function onResult({ action, data }: Result): void {
    const { text, sentenceEnd, sentenceId, segmentIndex } = data
    const segment = { text, sentenceEnd, sentenceId, segmentIndex, requestId: speaker.name }
    speaker.report(action, segment)
    listener.report(`call_peer_${action}`, segment)
    // Taken at the first partial result. Waiting for the end would sort the sentences by when they
    // finished.
    place ??= takePlace(data.endMs - data.startMs)
    if (!sentenceEnd) return
    // The place comes after data in the spread, so the call's numbering and start replace the
    // recogniser's own.
    const recorded = { ...data, ...place, endMs: call.connectedMs, speaker: SPEAKER_IDS[speaker.name] }
    task.transcript.add({ action, data: recorded })
    // The finished transcript is followed by a translation that belongs to the same place, so the
    // place is kept until then.
    if (action === 'asr') return
    place = null
    // Not awaited, so that speech doesn't hold up the text. A failure is logged and the call goes
    // on.
    speakTo(world, listener, speaker, text).catch((error: unknown) =>
      console.error('[service] no speech:', error),
    )
  }

  const languages = { lang: speaker.lang, targets: [listener.lang] }
  const part = SCRIPT.filter(({ side }) => side === (speaker === call.host ? 0 : 1))
  return new Recogniser(
    { onResult, onSentence: () => learnVoice(call, speaker) },
    [languages, languages],
    false,
    part,
  )
}

/** The task only keeps the record. Its sound comes from two places, and is heard here. */
export function connectCall(world: World, call: Call, start: TaskRequest, model: string): void {
  const task = new LiveTask(world.nextTaskId++, call.owner, start, true, model, IGNORE)
  task.state = 'running'
  // The task must be in the world before the call is active, as the record is later looked up by
  // its id.
  world.tasks.set(task.id, task)
  world.saveNow?.()
  call.task = task
  call.status = 'active'
  const names = { host: world.users.get(call.owner.userId)?.nickname, guest: call.seat?.name }
  const takePlace = createPlaces(call)
  for (const side of [call.host, call.guest]) {
    putProfile(speakersOf(world, task.id), { speakerId: SPEAKER_IDS[side.name], alias: names[side.name] })
    side.recogniser = listenTo(world, call, side, task, takePlace)
  }
}

export function hear(world: World, call: Call, side: CallSide, pcm: Buffer): void {
  // Sound from before the start or after the end is dropped, neither heard nor charged.
  if (call.status !== 'active' || !call.task) return
  side.frames.push(pcm)
  side.recogniser?.hear(pcm)
  // Set from the clock of the call, because adding up the frames of two parallel streams would
  // count the time twice.
  call.task.audioMs = call.connectedMs
  // For the same reason the host's frames alone are charged.
  if (side === call.host) chargeTask(world, call.task, pcm.length / BYTES_PER_SECOND)
}
