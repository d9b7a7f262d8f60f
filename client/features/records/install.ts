/*
 * Registers the records area: its page is imported on demand, its connection is handed to
 * `deferSetup`, and recordings are installed directly.
 */
import { deferSetup } from '@/core/deferredSetup'
import { addPage, RouteName } from '@/core/routes'
import { installRecordings } from './recordings/install'

export function installRecords(): void {
  addPage({
    name: RouteName.TRANS_TASK,
    path: 'trans-task',
    load: () => import('./page/TransTaskResponsivePage.vue'),
  })
  deferSetup('records', () => import('./connect').then(({ connectRecords }) => connectRecords()))
  installRecordings()
}
