/** Connects the ports through which the lower parts of the core reach its stores. */
import { isOnboardingLightActive, useAccountContextStore, useAuthStore } from './account'
import { experimentPort } from './analytics'
import {
  copyRealtimeDiagnosticCause,
  finishRequestDiagnostic,
  reportRequestNetworkError,
  startRequestDiagnostic,
} from './diagnostics'
import { experimentCredential, recordExperiment } from './flags'
import { accountContextPort, onboardingPort, requestDiagnosticsPort } from './http'
import { versionPort } from './platform'
import { connectPort } from './port'
import { regionSwitchPort } from './region'
import { useVersionStore } from './versions'

export function installCore(): void {
  connectPort(versionPort, { running: () => useVersionStore() })
  connectPort(regionSwitchPort, { signOut: (reason) => useAuthStore().logout(reason) })
  connectPort(requestDiagnosticsPort, {
    startRequestDiagnostic,
    finishRequestDiagnostic,
    copyRealtimeDiagnosticCause,
    reportRequestNetworkError,
  })
  connectPort(accountContextPort, {
    currentEnterpriseAccountId: () => {
      const context = useAccountContextStore()
      return context.isEnterpriseContext ? context.currentEnterpriseAccountId : null
    },
    handleEnterpriseAccountNotFound: (message) =>
      useAccountContextStore().handleEnterpriseAccountNotFound(message),
    handleNoPermission: (message) => useAccountContextStore().handleNoPermission(message),
  })
  connectPort(onboardingPort, {
    isOnboardingLightActive: () => isOnboardingLightActive.value,
    experimentCredential: async () => experimentCredential(),
    recordExperiment,
  })
  connectPort(experimentPort, { recordExperiment })
}
