import { useTextWithoutRecordStore } from '@/core/ending'
import { meetingPort } from '@/core/meeting'
import { connectPort } from '@/core/port'
import { ACCOUNT_PAGES, addPage, RouteName } from '@/core/routes'
import { useUiStore } from '@/core/ui'
import { addGlobalDialog } from '@/kit/dialog/globalDialogs'
import { usePhoneModeStore } from '@/features/call'
import { useOnboardingStore } from '@/features/onboarding'
import { useTransRecordStore } from '@/realtime/task'

export function installHome(): void {
  addPage({ name: RouteName.HOME, path: '', load: () => import('./HomePage.vue') })
  connectPort(meetingPort, {
    isInMeeting: () => useTransRecordStore().taskStatus !== 'idle' || usePhoneModeStore().isBusy,
    hasOnlyCopy: () => useTextWithoutRecordStore().hasOnlyCopy,
    async endMeeting() {
      const task = useTransRecordStore()
      await Promise.all([
        task.taskStatus !== 'idle' && task.stopTransTask(),
        usePhoneModeStore().host?.hangUp(),
      ])
    },
    sendEndsOf: (owner) =>
      Promise.all([useTransRecordStore().sendEndsOf(owner), usePhoneModeStore().sendEndsOf(owner)]),
  })
  // A task goes on, and the answer of an update check arrives, wherever the user has gone meanwhile.
  addGlobalDialog({
    name: 'task',
    pages: ACCOUNT_PAGES,
    isWanted: () => !useOnboardingStore().isOpening,
    flags: ['showStopTransConfirmModal', 'showMultiTargetStartConfirmModal'],
    load: () => import('./dialogs/TaskDialogs.vue'),
  })
  // The text is still held while the person watches a presentation, or is a guest in somebody else's call. By then the
  // line may be gone, or a release may have replaced the script.
  addGlobalDialog({
    name: 'leave',
    isWanted: () => !useOnboardingStore().isOpening,
    load: () => import('./dialogs/LeaveQuestion.vue'),
  })
  addGlobalDialog({
    name: 'updates',
    pages: ACCOUNT_PAGES,
    isWanted() {
      // It would open unseen under the onboarding, and keep the keyboard there.
      if (useOnboardingStore().shown) return false
      const ui = useUiStore()
      return ui.showAppUpdateModal || ui.showAppUpdateDesktopModal || ui.showUpdateNotifyInfo !== null
    },
    load: () => import('./updates/UpdateDialogs.vue'),
  })
}
