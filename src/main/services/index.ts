/** All services of the shell. A new one is a file beside this, and a line here. */
import type { ShellService } from '../shell'
import { serveAppearance } from './appearance'
import { serveAttributionCalls } from './attributionCalls'
import { serveDeviceCalls } from './deviceCalls'
import { serveFloatingCalls } from './floatingCalls'
import { serveMacSound } from './macSound'
import { serveNativeSheets } from './nativeSheets'
import { serveOnboardingTrace } from './onboardingTrace'
import { serveStageCalls } from './stageCalls'
import { serveSystemCalls } from './systemCalls'
import { serveSystemSound } from './systemSound'
import { serveUpdateCalls } from './updateCalls'
import { serveWindowCalls } from './windowCalls'
import { serveWindowsSound } from './windowsSound'

/**
 * Every entry has the same signature and gets the same shell object, so services share state
 * through that object alone. The macOS and Windows sound services are listed whatever the system:
 * they test the platform themselves and add their captures and quit stops only on their own one.
 */
export const shellServices: ShellService[] = [
  serveAppearance,
  serveSystemSound,
  serveStageCalls,
  serveDeviceCalls,
  serveSystemCalls,
  serveWindowCalls,
  serveFloatingCalls,
  serveUpdateCalls,
  serveAttributionCalls,
  serveOnboardingTrace,
  serveMacSound,
  serveWindowsSound,
  serveNativeSheets,
]
