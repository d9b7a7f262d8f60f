/*
 * Registers the viewer page, the scan page and the presenter's dialogs, and leaves the ports to a
 * deferred setup. Each part sits behind a dynamic import, so installing loads none of them.
 */
import { deferSetup } from '@/core/deferredSetup'
import { addPage, RouteName } from '@/core/routes'
import { addGlobalDialog } from '@/kit/dialog/globalDialogs'
import { useTransRecordStore } from '@/realtime/task'

export function installShare(): void {
  addPage({
    name: RouteName.SPEECH_SHARE_VIEWER,
    path: 'speech-share/:shareCode',
    load: () => import('./viewer/page/SpeechShareViewerPage.vue'),
  })
  addPage({ name: RouteName.SCAN_QR, path: 'scan-qr', load: () => import('./scan/ScanQrPage.vue') })
  // A presentation goes on wherever its presenter has gone meanwhile.
  addGlobalDialog({
    name: 'presenter',
    // Looking up the store in here means that installing needs no Pinia yet.
    isWanted: () => useTransRecordStore().speechShareModeEnabled,
    load: () => import('./presenter/PresenterDialogs.vue'),
  })
  deferSetup('share', () => import('./connect').then(({ connectShare }) => connectShare()))
}
