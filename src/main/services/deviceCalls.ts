/*
 * Answers the page's questions about the machine: its ids, microphone permission and what this
 * shell can do. The installation file and the hardware probe feed one identity object, whose
 * reader serves both the page's channel and an early call made once the app is ready. System
 * information is gathered anew for each request.
 */
import { join } from 'node:path'
import { app, systemPreferences } from 'electron'
import { SHELL_CALL } from '@shared/shellCalls'
import { isMac, isWindows, systemName } from '@shared/systemName'
import { probeAccessDeviceUuid } from '../device/hardwareId'
import { createDeviceIdentity, readInstallationId } from '../device/identity'
import { findRecordingHelper, isMacModuleAvailable, isWindowsHelperAvailable } from '../device/nativeParts'
import { buildShellSystemInfo } from '../device/systemInfo'
import { loadWindowsShareModule } from '../nativeModules/windowsShare'
import type { Shell } from '../shell'

export function serveDeviceCalls({ channels, stage }: Shell): void {
  // Kept under appData, the parent folder shared by a user's applications, so its place does not
  // depend on the userData folder.
  const installationFile = join(app.getPath('appData'), 'rovuze', 'access-device-id')
  const { readAccessDeviceIdentity } = createDeviceIdentity({
    hardwareType: isMac ? 'mac_platform' : 'windows_smbios',
    installationFile,
    probe: () => probeAccessDeviceUuid(systemName),
  })

  channels.answer(SHELL_CALL.GET_ACCESS_DEVICE_ID, () => readInstallationId(installationFile))
  channels.answer(SHELL_CALL.GET_ACCESS_DEVICE_IDENTITY, readAccessDeviceIdentity)
  // Electron has getMediaAccessStatus on macOS and Windows only. The platform test comes first, so
  // elsewhere the answer is false without the call.
  channels.answer(
    SHELL_CALL.HAS_MICROPHONE_PERMISSION,
    () => (isMac || isWindows) && systemPreferences.getMediaAccessStatus('microphone') === 'granted',
  )
  channels.answer(
    SHELL_CALL.GET_SYSTEM_INFO,
    () =>
      buildShellSystemInfo({
        system: systemName,
        arch: process.arch,
        isStageSwitchable: stage.switchEnabled,
        isAnswered: channels.isAnswered,
        // The capabilities are passed as functions, and this one and canShareText turn "found or
        // null" into a plain boolean.
        hasRecordingHelper: () => findRecordingHelper() !== null,
        hasWindowsHelper: isWindowsHelperAvailable,
        hasMacModule: isMacModuleAvailable,
        canShareText: () => loadWindowsShareModule() !== null,
      }),
    { failure: '获取系统信息失败:' },
  )

  // The hardware is asked early, so that the client's first question finds the answer.
  app.whenReady().then(readAccessDeviceIdentity, (error: unknown) => console.warn('[shell]', error))
}
