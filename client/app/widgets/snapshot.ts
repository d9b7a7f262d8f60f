/** What the widgets show: the time that is left, the languages and the latest records. */
import { transTaskApi } from '@/features/records'
import { getTaskDisplayName } from '@/realtime/speakers'
import { useTransRecordStore } from '@/realtime/task'
import { userTimeCreditApi } from '@/realtime/usage'
import type { WidgetSnapshot } from './plugin'

const RECORD_COUNT = 3
const TITLE_LENGTH = 300
const REQUEST_TIMEOUT_MS = 10_000

export interface WidgetScope {
  /** Null in the personal workspace. */
  enterpriseId: string | number | null
}

/**
 * Text, null, NaN and negative numbers fail; 0 is a valid amount.
 */
const isAmount = (value: unknown): value is number => Number.isFinite(value) && (value as number) >= 0

/** By whole characters: half an emoji is no text that the shell can decode. */
const shorten = (title: string): string => [...title].slice(0, TITLE_LENGTH).join('')

function describeLanguages(): Omit<WidgetSnapshot, 'records'> {
  const task = useTransRecordStore()
  const translationMode = task.speechShareModeEnabled ? 'speech_share' : task.localTranslationMode
  // 'zh-en' gives zh and en. With an empty list both are undefined, and the mode alone is
  // returned.
  const [sourceLanguage, targetLanguage] = task.activeTransLangList[0]?.split('-') ?? []
  if (!sourceLanguage || !targetLanguage) return { translationMode }
  // Two-way needs both the pair mode and a single channel; every other combination counts as
  // one-way.
  const translationDirection = translationMode === 'pair' && task.isSingleChannel ? 'twoWay' : 'oneWay'
  return { translationMode, sourceLanguage, targetLanguage, translationDirection }
}

export async function loadWidgetSnapshot({ enterpriseId }: WidgetScope): Promise<WidgetSnapshot> {
  // Both requests carry the scope's own enterprise ID, and a failure stays quiet because nobody
  // asked for this load.
  const options = {
    auxiliaryRequest: true,
    accountContextSnapshot: enterpriseId,
    showError: false,
    showLoading: false,
    timeout: REQUEST_TIMEOUT_MS,
  }
  // If either request fails, the whole load rejects. The writer then notes the error and leaves
  // the last snapshot in place.
  const [{ totalUsedTime, availableTime, currentMonthTotalTime }, records] = await Promise.all([
    userTimeCreditApi.getUserCreditStatistics(options),
    transTaskApi.getRecent(RECORD_COUNT, options),
  ])
  // An amount that fails the check is left out altogether, so the shell gets no key for it: -1 for
  // the available time means no `remainingSeconds`. An end time of 0 is dropped too.
  return {
    ...(isAmount(totalUsedTime) && { usedSeconds: totalUsedTime }),
    ...(isAmount(availableTime) && { remainingSeconds: availableTime }),
    ...(isAmount(currentMonthTotalTime) && { totalSeconds: currentMonthTotalTime }),
    ...describeLanguages(),
    records: records.slice(0, RECORD_COUNT).map((record) => ({
      id: String(record.id),
      title: shorten(getTaskDisplayName(record)),
      ...(isAmount(record.endTime) && record.endTime > 0 && { endedAt: record.endTime }),
    })),
  }
}
