/*
 * Exposes the harness settings and the stage switch to the page. Harness answers are worked out
 * from the process's environment, while stage answers come from the shell's shared stage object,
 * which other services also ask about origins.
 */
import { GET_DESKTOP_HARNESS_AUDIO_FILE, GET_DESKTOP_HARNESS_CONFIG } from '@shared/desktopHarnessShared'
import { DESKTOP_RUNTIME_ENV_GET_STATUS, DESKTOP_RUNTIME_ENV_SWITCH } from '@shared/desktopRuntimeEnv'
import type { Shell } from '../shell'
import { getHarnessConfig, readHarnessAudioFile } from '../stage/harness'

export function serveStageCalls({ channels, stage }: Shell): void {
  channels.answer(GET_DESKTOP_HARNESS_CONFIG, getHarnessConfig)
  channels.answer(GET_DESKTOP_HARNESS_AUDIO_FILE, readHarnessAudioFile)
  channels.answer(DESKTOP_RUNTIME_ENV_GET_STATUS, stage.getRuntimeEnvStatus)
  channels.answer(DESKTOP_RUNTIME_ENV_SWITCH, (_event, wanted) => stage.switchRuntimeStage(wanted))
}
