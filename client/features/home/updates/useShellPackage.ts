/*
 * Wraps the shell's updater in two refs that all its functions share. Statuses and progress events
 * both pass through `adopt`, so `status` holds the latest news and `isDownloaded` remembers a
 * finished package. `download` must succeed before `install`, unless the shell already holds a
 * package.
 */
import { onScopeDispose, ref, shallowRef } from 'vue'
import { desktopApi } from '@/core/platform'
import { type AppUpdateInfo, trackShellUpdateEvent } from '@/core/versions'
import type { ShellUpdateEvent, ShellUpdateStatus } from '@shared/desktop/updates'
import type { ShellUpdateBridge } from '@shared/desktopApi'

/** Progress may be heard before any status. */
const ASSUMED_STATUS: Omit<ShellUpdateStatus, 'phase' | 'percent'> = {
  supported: true,
  channel: 'direct',
  currentVersion: '',
  developmentDisabled: false,
  errorCode: null,
  errorMessage: null,
}

/**
 * Looked up at each use, so a missing bridge raises only when it is needed.
 */
function updater(): ShellUpdateBridge {
  const bridge = desktopApi()?.shellUpdate
  if (!bridge) throw new Error('updater_unavailable')
  return bridge
}

/** The package of a new shell: what the shell says of it, its download and its installation. Failures raise. */
export function useShellPackage() {
  // Shallow, so a status has to be replaced as a whole to be noticed.
  const status = shallowRef<ShellUpdateStatus | null>(null)
  const isDownloaded = ref(false)
  let unsubscribe: (() => void) | undefined

  function adopt(known: ShellUpdateStatus): void {
    status.value = known
    // Only ever set here: a later status in another phase does not undo it, only `forget` does.
    if (known.phase === 'downloaded') isDownloaded.value = true
  }

  const readStatus = async (): Promise<void> => adopt(await updater().getStatus())

  function onEvent(event: ShellUpdateEvent): void {
    if (event.type === 'status') adopt(event.status)
    else adopt({ ...(status.value ?? ASSUMED_STATUS), phase: 'downloading', percent: event.percent })
  }

  function stopListening(): void {
    unsubscribe?.()
    unsubscribe = undefined
  }

  async function download({ downloadUrl }: AppUpdateInfo): Promise<void> {
    const feed = downloadUrl?.trim()
    if (!feed) throw new Error('feed_missing')
    stopListening()
    // Listens before starting, or early progress would be missed; the previous listener has gone
    // first, so events do not arrive twice.
    unsubscribe = updater().onEvent(onEvent)
    const result = await updater().start(feed)
    // Taken over before the check, so that the status of a failed start is known too.
    adopt(result.status)
    if (!result.ok) throw new Error(result.code ?? 'start_failed')
    // The answer may lack the package, so the shell is asked once more before giving up.
    if (!isDownloaded.value) await readStatus()
    if (!isDownloaded.value) throw new Error('not_downloaded')
  }

  async function install(info: AppUpdateInfo): Promise<void> {
    trackShellUpdateEvent('shell_update_install_requested', info, status.value)
    const result = await updater().quitAndInstall()
    if (result.ok) return
    const code = result.code || 'quit_and_install_failed'
    trackShellUpdateEvent('shell_update_install_failed', info, status.value, code)
    throw new Error(code)
  }

  function forget(): void {
    stopListening()
    status.value = null
    isDownloaded.value = false
  }

  // Ends the subscription with the component, even in the middle of a download.
  onScopeDispose(stopListening)

  return { status, isDownloaded, readStatus, download, install, forget }
}
