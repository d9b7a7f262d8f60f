/*
 * Describes the native helper that captures system audio to the shared capture code: which program
 * to start, with which arguments, on which channels its sound and its end are passed on, and how
 * its ready answer is read. The id of this process goes along as an argument, so that the helper
 * knows which process tree to leave out.
 */
import type { WindowsLoopbackStartResult } from '@shared/desktop/nativeSound'
import { isWindows } from '@shared/systemName'
import {
  WINDOWS_SYSTEM_AUDIO_PCM_CHANNEL,
  WINDOWS_SYSTEM_AUDIO_STOPPED_CHANNEL,
} from '@shared/windowsSystemAudioShared'
import { resolveWindowsHelper } from '../../device/nativeParts'
import { createNativeCapture } from '../capture'
import { LOOPBACK_HELPER } from './helperPrograms'

/** What Windows plays, without the sound of this process and those that it has started. */
export const windowsSystemAudio = createNativeCapture({
  name: 'Windows process loopback helper',
  tag: '[windowsSystemAudio]',
  // The check stands inside the function and not at module level, so that importing this module on
  // another system doesn't throw by itself.
  findProgram() {
    if (!isWindows) throw new Error('Windows process loopback capture is only available on Windows')
    return resolveWindowsHelper(LOOPBACK_HELPER)
  },
  args: ['start', '--target-pid', String(process.pid), '--mode', 'exclude-tree', '--chunk-frames', '1024'],
  pcmChannel: WINDOWS_SYSTEM_AUDIO_PCM_CHANNEL,
  stoppedChannel: WINDOWS_SYSTEM_AUDIO_STOPPED_CHANNEL,
  secondStart: 'replaces',
  // Copies four named fields, so anything else in the helper's answer stays out of the result. The
  // cast only satisfies the compiler.
  readStart(ready): WindowsLoopbackStartResult {
    const { sampleRate, channels, targetProcessId, mode } = ready as unknown as WindowsLoopbackStartResult
    return { started: true, sampleRate, channels, targetProcessId, mode }
  },
  describeUnreadable: (line, error) => ['Unreadable line:', error, line],
})
