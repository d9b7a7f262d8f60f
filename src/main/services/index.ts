/** All services of the shell. A new one is a file beside this, and a line here. */
import type { ShellService } from '../shell'
import { serveAppearance } from './appearance'
import { serveDeviceCalls } from './deviceCalls'
import { serveMacSound } from './macSound'
import { serveNativeSheets } from './nativeSheets'
import { serveOnboardingTrace } from './onboardingTrace'
import { serveStageCalls } from './stageCalls'
import { serveSystemCalls } from './systemCalls'
import { serveSystemSound } from './systemSound'
import { serveWindowCalls } from './windowCalls'
import { serveWindowsSound } from './windowsSound'

export const shellServices: ShellService[] = [
  serveAppearance,
  serveSystemSound,
  serveStageCalls,
  serveDeviceCalls,
  serveSystemCalls,
  serveWindowCalls,
  serveOnboardingTrace,
  serveMacSound,
  serveWindowsSound,
  serveNativeSheets,
]
