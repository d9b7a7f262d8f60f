/** What the home page offers on the rail beside the page, and when the rail must wait. */
import type { DuoAction } from '@/kit/duo/controls'
import { t } from '@/locales'
import type { useTransRecordStore } from '@/realtime/task'

type Task = Pick<ReturnType<typeof useTransRecordStore>, 'taskStatus' | 'canPause' | 'staysPaused'>

/** A start may be on its way before the task knows of it. */
export function getTaskActions(
  { taskStatus: status, canPause, staysPaused }: Task,
  isStarting: boolean,
): DuoAction[] {
  if (status === 'idle' || status === 'starting') {
    const title = t('audioControl.startTranslation')
    return [{ id: 'start', title, enabled: !isStarting, loading: isStarting }]
  }
  const turn = staysPaused
    ? { id: 'resume', title: t('audioControl.resumeTranslation') }
    : { id: 'pause', title: t('audioControl.pauseTranslation') }
  const isStopping = status === 'stopping'
  const enabled = canPause || staysPaused
  return [
    { ...turn, enabled, loading: !enabled && !isStopping },
    { id: 'stop', title: t('audioControl.stopTranslation'), enabled: !isStopping, loading: isStopping },
  ]
}

/** By name, so that a dialog that is added later blocks the rail too. */
const BLOCKING_FLAG = /^show(.*(Modal|Dialog|Mask)|SwitchRegionConfirm|GlobalLoading)$/

export const hasBlockingFlag = (ui: object): boolean =>
  Object.keys(ui).some((name) => BLOCKING_FLAG.test(name) && Reflect.get(ui, name) === true)
