/** Changes of speakers: staged in edit mode; otherwise shown and sent at once, and taken back if refused. */
import { reactive, type Ref, ref } from 'vue'
import type { TransTask, TransTaskParagraph } from '@shared/service/records'
import { toast } from '@/kit/toast'
import { type MessageKey, t } from '@/locales'
import {
  canDeleteRealtimeSpeaker,
  DEFAULT_REALTIME_SPEAKER_ID as DEFAULT_SPEAKER,
  isValidSpeakerId,
  type RealtimeSpeaker,
} from '@/realtime/speakers'
import { transTaskApi } from '../api/transTaskApi'
import { failureText } from '../detail/failureText'
import { isValidProfile, profileOf, type SpeakerProfile, withProfiles } from '../detail/speakerProfiles'
import type { RecordContent } from '../detail/useRecordContent'
import type { RecordSpeakers } from '../detail/useRecordSpeakers'

/**
 * Changes who speaks in a record, by one of two ways that each action chooses between. In edit
 * mode it only fills the staged overrides and profiles, which are saved later with the other
 * edits. Otherwise the change is shown in the transcript or the profiles first, then sent, and the
 * state from before is put back if sending fails. Such changes run strictly one after another,
 * because each builds on what the one before has left behind.
 */
interface Changed {
  content: RecordContent
  speakers: RecordSpeakers
  isEditing: Readonly<Ref<boolean>>
}

/**
 * `show` must finish before `send` is called: a `send` may read its values from the state that
 * `show` has just set.
 */
interface ImmediateChange {
  show(): void
  send(): Promise<TransTask>
  failure: MessageKey
}

export function useSpeakerChanges({ content, speakers, isEditing }: Changed) {
  const { transcript } = content
  const { taskId } = content.detail
  const { baseProfiles, stagedProfiles, overrides } = speakers
  const isRunning = ref(false)
  const unsavedNames = reactive(new Map<string, string>())
  // The end of the queue: the promise of the change that was added last, or undefined when none is
  // on its way.
  let running: Promise<void> | undefined

  async function attempt({ show, send, failure }: ImmediateChange): Promise<void> {
    const before = { transcript: transcript.value, profiles: baseProfiles.value }
    show()
    // Remembered by identity, to tell later whether anything has replaced what this change put
    // there. This works because `show` assigns new objects instead of altering the old ones.
    const shown = { transcript: transcript.value, profiles: baseProfiles.value }
    try {
      content.takeAnswer(await send())
    } catch (error) {
      // What the service has said since stays.
      if (transcript.value === shown.transcript) transcript.value = before.transcript
      // Checked apart from the transcript, so newer profiles stay even when the transcript is put
      // back, and the other way round.
      if (baseProfiles.value === shown.profiles) baseProfiles.value = before.profiles
      toast.error(failureText(error, failure))
    }
  }

  /** A list of speakers that is open stays usable while a change is on its way: the next one waits its turn. */
  async function sendAtOnce(change: ImmediateChange): Promise<void> {
    isRunning.value = true
    // A failed send is caught inside `attempt`, so it does not stop the changes behind it. The
    // first change is shown at once, a waiting one only when its turn comes.
    const own = (running = running ? running.then(() => attempt(change)) : attempt(change))
    await own
    // Only the last in the queue clears the state. With A and B waiting, `running` is already B's
    // promise when A ends, so A leaves `isRunning` on.
    if (running !== own) return
    running = undefined
    isRunning.value = false
  }

  function stageProfiles(profiles: readonly SpeakerProfile[]): void {
    stagedProfiles.value = withProfiles(stagedProfiles.value, profiles)
  }

  function stageSpeaker(orders: readonly (number | undefined)[], speakerId: string): void {
    // Entries that come later win, so a new choice replaces an earlier one for the same paragraph
    // while the other overrides stay.
    overrides.value = new Map([...overrides.value, ...orders.map((order) => [order, speakerId] as const)])
  }

  function showSpeaker(orders: readonly (number | undefined)[], speakerId: string): void {
    const moved = new Set(orders)
    const move = (one: TransTaskParagraph) => (moved.has(one.paragraphOrder) ? { ...one, speakerId } : one)
    const { paragraphs, translations, targetLangList } = transcript.value
    transcript.value = {
      paragraphs: paragraphs.map(move),
      translations: translations.map(move),
      targetLangList,
    }
  }

  async function saveSpeakerProfile(speakerId: string, change: Partial<SpeakerProfile>): Promise<void> {
    // A function, because the profile can change while this waits. After a rename, a queued change
    // of colour picks up the new name, or the old one if the rename was refused and taken back.
    const changed = (): SpeakerProfile => ({ ...speakers.currentProfile(speakerId), ...change })
    if (!isValidProfile(changed())) return
    if (isEditing.value) return stageProfiles([changed()])
    // Noted before any waiting, so the typed name outlasts both a failed load of the profiles and
    // a failed send.
    if (change.alias !== undefined) unsavedNames.set(speakerId, change.alias)
    // The rest of the profile is sent along, and must not replace a name that was never read.
    if (!speakers.isKnown.value && !(await speakers.whenKnown())) {
      return void toast.error(t('speaker.profileSaveFailed'))
    }
    await sendAtOnce({
      // Only now: the changes before this one belong to the profile that is sent.
      show: () => (baseProfiles.value = withProfiles(baseProfiles.value, [changed()])),
      async send() {
        const { alias, color } = speakers.currentProfile(speakerId)
        const answer = await transTaskApi.updateDetailSpeaker(taskId, speakerId, { alias, color })
        // A newer name may have been entered meanwhile: when the answer for "Ann" arrives and
        // "Anna" is already noted, "Anna" has to stay.
        if (unsavedNames.get(speakerId) === alias) unsavedNames.delete(speakerId)
        return answer
      },
      failure: 'speaker.profileSaveFailed',
    })
  }

  async function changeParagraphSpeaker(
    { paragraphOrder }: TransTaskParagraph,
    given: string,
  ): Promise<void> {
    const speakerId = given.trim()
    // Checked ahead of both ways, so neither staging nor sending gets a paragraph without an order
    // or an invalid speaker.
    if (paragraphOrder === undefined || !isValidSpeakerId(speakerId)) return
    if (isEditing.value) return stageSpeaker([paragraphOrder], speakerId)
    await sendAtOnce({
      show: () => showSpeaker([paragraphOrder], speakerId),
      send: () => transTaskApi.updateDetailParagraphSpeaker(taskId, paragraphOrder, { speakerId }),
      failure: 'speaker.paragraphChangeFailed',
    })
  }

  /** The paragraphs of a deleted speaker go to the default speaker. */
  async function deleteRecordSpeaker(given: string): Promise<void> {
    const speakerId = given.trim()
    if (!canDeleteRealtimeSpeaker(speakerId)) return
    // Collected before `show` runs, since afterwards these paragraphs already belong to the
    // default speaker and could not be found by the old one.
    const orders = transcript.value.paragraphs
      .filter((one) => speakers.speakerOf(one) === speakerId)
      .map(({ paragraphOrder }) => paragraphOrder)
    if (isEditing.value) return stageSpeaker(orders, DEFAULT_SPEAKER)
    if (orders.length === 0) return
    await sendAtOnce({
      show() {
        showSpeaker(orders, DEFAULT_SPEAKER)
        // Part of the same `show`, so a refusal takes back the default speaker's profile along
        // with the moved paragraphs.
        baseProfiles.value = withProfiles(baseProfiles.value, [
          profileOf(DEFAULT_SPEAKER, baseProfiles.value, []),
        ])
      },
      // One request merges the whole speaker; the paragraph orders serve only what is shown here.
      send: () => transTaskApi.updateDetailSpeaker(taskId, speakerId, { mergeToSpeakerId: DEFAULT_SPEAKER }),
      failure: 'speaker.deleteFailed',
    })
  }

  function stageSpeakerList(list: readonly RealtimeSpeaker[]): void {
    const profiles = list.map(({ id, name, color }) => ({ speakerId: id, alias: name, color }))
    // All or nothing: a single invalid profile keeps the whole list from being staged. Outside
    // edit mode the list has no effect.
    if (isEditing.value && profiles.every(isValidProfile)) stageProfiles(profiles)
  }

  return {
    isRunning,
    /** By speaker, ready for another try. */
    unsavedNames,
    saveSpeakerProfile,
    changeParagraphSpeaker,
    deleteRecordSpeaker,
    stageSpeakerList,
  }
}
