/** Everything that installs itself at start-up, from the ground up. A new area adds one line. */
import { installAudio } from '@/audio/install'
import { installCore } from '@/core/install'
import { installAssistant } from '@/features/assistant/install'
import { installCall } from '@/features/call/install'
import { installHome } from '@/features/home/install'
import { installOnboarding } from '@/features/onboarding/install'
import { installOrders } from '@/features/orders/install'
import { installOrganisation } from '@/features/organisation/install'
import { installRecords } from '@/features/records/install'
import { installSettings } from '@/features/settings/install'
import { installShare } from '@/features/share/install'
import { installSignIn } from '@/features/signin/install'
import { installSpeech } from '@/features/speech/install'
import { installKit } from '@/kit/install'
import { installRealtime } from '@/realtime/install'
import { installRouter } from './router'

const INSTALLERS = [
  installCore,
  installKit,
  installAudio,
  installRealtime,
  installHome,
  installAssistant,
  installCall,
  installOnboarding,
  installOrders,
  installOrganisation,
  installRecords,
  installSettings,
  installShare,
  installSignIn,
  installSpeech,
  // Last: it takes up the pages that the others have added.
  installRouter,
]

/** Runs once, after the stores are registered and before the first navigation. */
export function installAll(): void {
  for (const install of INSTALLERS) install()
}
