/**
 * The transcript of a call as a pure reducer. The service may translate several recognised sentences as
 * one, and says so only by leaving the later ones without a translation. So a translated line absorbs the
 * untranslated ones after it, and gives one back when a translation of its own comes after all.
 */
import type { CallSegment } from '@shared/service/callSocket'
import { mergePunctuationOnlyFinal } from '@/realtime/results'

const MAX_LINES = 200
const MAX_PENDING = 200
const PENDING_MS = 30_000

export type CallSpeaker = 'me' | 'peer'

export interface CallTranscriptLine {
  /** Of the segment that created it. */
  readonly key: string
  readonly speaker: CallSpeaker
  readonly source: string
  readonly translation: string
  /** All of its segments are. */
  readonly final: boolean
  /** What there is of the translation is, which comes later. */
  readonly translationFinal: boolean
  readonly order: number
  /** Since the call began. */
  readonly atMs: number
}

/** Sentences are numbered for each speaker and run of the recogniser. */
interface Stream {
  readonly speaker: CallSpeaker
  readonly requestId: string
}

/** What a line is known by, and gets back when it is split off again. */
interface Anchor extends Pick<CallTranscriptLine, 'key' | 'order' | 'atMs'> {
  readonly anchorSid: number
}

interface Member {
  readonly key: string
  readonly source: string
  readonly translation: string
  readonly final: boolean
  readonly translationFinal: boolean
}

interface CallLineGroup extends CallTranscriptLine, Stream, Anchor {
  readonly members: readonly Member[]
  readonly absorbed: readonly Anchor[]
}

/** A translation that came before its recognition. */
interface PendingTranslation extends Stream {
  readonly key: string
  readonly sid: number
  readonly text: string
  readonly final: boolean
  readonly expiresAt: number
}

export interface CallTranscript {
  /** In display order. A line that an event didn't touch stays the same object. */
  readonly lines: readonly CallLineGroup[]
  readonly pending: readonly PendingTranslation[]
  readonly nextOrder: number
}

export interface TranscriptEvent {
  kind: 'recognition' | 'translation'
  speaker: CallSpeaker
  segment: CallSegment
  now: number
  callStartedAt: number | null
}

/** A copy of the transcript's lists, which one event may change. */
interface Draft {
  lines: CallLineGroup[]
  pending: PendingTranslation[]
  nextOrder: number
}

interface Incoming extends Stream {
  key: string
  sid: number
  text: string | undefined
  final: boolean
  now: number
  atMs: number
}

export const EMPTY_TRANSCRIPT: CallTranscript = { lines: [], pending: [], nextOrder: 0 }

export const hasVisibleText = (text: string): boolean => /[^\s\p{Default_Ignorable_Code_Point}]/u.test(text)
const hasWords = (text: string): boolean => /[\p{L}\p{N}]/u.test(text)
const isSameStream = (a: Stream, b: Stream): boolean => a.speaker === b.speaker && a.requestId === b.requestId
const anchorOf = ({ key, order, atMs, anchorSid }: Anchor): Anchor => ({ key, order, atMs, anchorSid })
const memberOf = (group: CallLineGroup, key: string) => group.members.find((member) => member.key === key)
const groupOf = (draft: Draft, key: string) => draft.lines.findLast((group) => memberOf(group, key))

const bySentence = (draft: Draft, stream: Stream): CallLineGroup[] =>
  draft.lines.filter((group) => isSameStream(group, stream)).toSorted((a, b) => a.anchorSid - b.anchorSid)

function toGroup(
  head: Stream & Anchor,
  members: readonly Member[],
  absorbed: readonly Anchor[],
): CallLineGroup {
  return {
    ...anchorOf(head),
    speaker: head.speaker,
    requestId: head.requestId,
    members,
    absorbed,
    source: members.map((member) => member.source).join(''),
    translation: members.map((member) => member.translation).join(''),
    final: members.every((member) => member.final),
    translationFinal: members.every((member) => !member.translation || member.translationFinal),
  }
}

function rebuild(draft: Draft, group: CallLineGroup, members: readonly Member[], absorbed = group.absorbed) {
  const rebuilt = toGroup(group, members, absorbed)
  draft.lines[draft.lines.indexOf(group)] = rebuilt
  return rebuilt
}

const withMember = (group: CallLineGroup, key: string, change: Partial<Member>): Member[] =>
  group.members.map((member) => (member.key === key ? { ...member, ...change } : member))

/** Takes an order between those of its neighbours, so that no other line has to change. */
function insert(draft: Draft, at: number, group: CallLineGroup): CallLineGroup {
  const next = draft.lines[at]
  const order = next ? ((draft.lines[at - 1]?.order ?? next.order - 1) + next.order) / 2 : draft.nextOrder++
  const placed = { ...group, order }
  draft.lines.splice(at, 0, placed)
  return placed
}

/** Gives an absorbed line, with all that was absorbed after it, a line of its own again. */
function split(draft: Draft, group: CallLineGroup, anchor: Anchor): CallLineGroup {
  const absorbedAt = group.absorbed.indexOf(anchor)
  const memberAt = group.members.findIndex(({ key }) => key === anchor.key)
  const kept = rebuild(draft, group, group.members.slice(0, memberAt), group.absorbed.slice(0, absorbedAt))
  const after = draft.lines.indexOf(kept)
  // What the other side said in between stays in between.
  const at = draft.lines.findIndex(
    (line, index) => index > after && (line.order >= anchor.order || isSameStream(line, group)),
  )
  const head = { ...group, ...anchor }
  const rest = toGroup(head, group.members.slice(memberAt), group.absorbed.slice(absorbedAt + 1))
  return insert(draft, at < 0 ? draft.lines.length : at, rest)
}

function applyTranslation(
  draft: Draft,
  group: CallLineGroup,
  key: string,
  translation: string,
  translationFinal: boolean,
): void {
  const waiting = draft.pending.filter((one) => isSameStream(one, group) && one.sid > group.anchorSid)
  const limit = Math.min(...waiting.map(({ sid }) => sid))
  const members = withMember(group, key, { translation, translationFinal })
  const absorbed = [...group.absorbed]
  for (const later of bySentence(draft, group)) {
    if (later.anchorSid <= group.anchorSid) continue
    if (later.anchorSid >= limit || later.translation) break
    members.push(...later.members)
    absorbed.push(anchorOf(later), ...later.absorbed)
    draft.lines.splice(draft.lines.indexOf(later), 1)
  }
  rebuild(draft, group, members, absorbed)
}

function takePending(draft: Draft, { key, now }: Incoming): PendingTranslation | undefined {
  const alive = draft.pending.filter(({ expiresAt }) => expiresAt > now)
  draft.pending = alive.filter((one) => one.key !== key)
  return alive.find((one) => one.key === key)
}

function applyPending(draft: Draft, group: CallLineGroup, incoming: Incoming): void {
  const pending = takePending(draft, incoming)
  if (pending) applyTranslation(draft, group, incoming.key, pending.text, pending.final)
}

/** Beginnings that the recogniser has given up for a later sentence. */
function dropStale(draft: Draft, incoming: Incoming): void {
  const isStale = (group: CallLineGroup): boolean =>
    isSameStream(group, incoming) &&
    group.anchorSid < incoming.sid &&
    !group.translation &&
    !group.members.some((member) => member.final)
  draft.lines = draft.lines.filter((group) => !isStale(group))
}

/** Before the first later sentence of its stream, which may have to be split off first. */
function findPlace(draft: Draft, incoming: Incoming): number {
  for (const group of bySentence(draft, incoming)) {
    if (group.anchorSid > incoming.sid) return draft.lines.indexOf(group)
    const later = group.absorbed.find(({ anchorSid }) => anchorSid > incoming.sid)
    if (later) return draft.lines.indexOf(split(draft, group, later))
  }
  return draft.lines.length
}

function reviseSegment(draft: Draft, group: CallLineGroup, incoming: Incoming): void {
  const { key, text, final } = incoming
  const member = memberOf(group, key)!
  if (member.final && !final) return
  const source = text === undefined ? member.source : mergePunctuationOnlyFinal(member.source, text, final)
  rebuild(draft, group, withMember(group, key, { source, final }))
  if (final) dropStale(draft, incoming)
}

function recognise(draft: Draft, incoming: Incoming): void {
  const { key, text, final, sid } = incoming
  const known = groupOf(draft, key)
  if (known) return reviseSegment(draft, known, incoming)
  if (!text) return
  const member = { key, source: text, translation: '', final, translationFinal: false }
  const last = draft.lines.findLast(({ speaker }) => speaker === incoming.speaker)
  if (final && !hasWords(text) && last && isSameStream(last, incoming)) {
    return applyPending(draft, rebuild(draft, last, [...last.members, member]), incoming)
  }
  const group = toGroup({ ...incoming, anchorSid: sid, order: 0 }, [member], [])
  applyPending(draft, insert(draft, findPlace(draft, incoming), group), incoming)
  if (final) dropStale(draft, incoming)
}

function translate(draft: Draft, incoming: Incoming): void {
  const { key, speaker, requestId, sid, text, final, now } = incoming
  if (text === undefined) return
  const group = groupOf(draft, key)
  if (!group && !hasVisibleText(text)) return
  const pending = takePending(draft, incoming)
  const before = (group && memberOf(group, key)?.translation) || pending?.text
  const translation = mergePunctuationOnlyFinal(before, text, final)
  if (!group) {
    const waiting = { key, speaker, requestId, sid, text: translation, final, expiresAt: now + PENDING_MS }
    draft.pending = [...draft.pending, waiting].slice(-MAX_PENDING)
    return
  }
  const absorbed = hasWords(translation) && group.absorbed.find((anchor) => anchor.key === key)
  applyTranslation(draft, absorbed ? split(draft, group, absorbed) : group, key, translation, final)
}

export function reduceTranscript(transcript: CallTranscript, event: TranscriptEvent): CallTranscript {
  const { speaker, now, callStartedAt } = event
  const { requestId, sentenceId, segmentIndex, text, sentenceEnd } = event.segment
  const incoming: Incoming = {
    key: [speaker, requestId, sentenceId ?? '', segmentIndex].join(':'),
    speaker,
    requestId,
    sid: sentenceId ?? 0,
    text,
    final: sentenceEnd,
    now,
    atMs: now - (callStartedAt ?? now),
  }
  const draft = { ...transcript, lines: [...transcript.lines], pending: [...transcript.pending] }
  if (event.kind === 'recognition') recognise(draft, incoming)
  else translate(draft, incoming)
  return { ...draft, lines: draft.lines.slice(-MAX_LINES) }
}
