/** Connects the ports through which the lower parts of the core reach its stores. */
import { useAuthStore } from './account/authStore'
import { useAccountContextStore } from './account/contextStore'
import { isOnboardingLightActive } from './account/onboardingLight'
import { accountPort } from './account/ports'
import { experimentPort } from './analytics/ports'
import {
  finishRequestDiagnostic,
  reportRequestNetworkError,
  startRequestDiagnostic,
} from './diagnostics/requests/requestDiagnostics'
import { copyRealtimeDiagnosticCause } from './diagnostics/requests/requestErrors'
import { experimentCredential, recordExperiment } from './flags/experiment'
import { request } from './http/client'
import { accountContextPort, onboardingPort, requestDiagnosticsPort } from './http/ports'
import { versionPort } from './platform/ports'
import { connectPort } from './port'
import { regionSwitchPort } from './region/ports'
import { RouteName } from './routes'
import { useVersionManagerStore as useVersionStore } from './versions/store'

/**
 * Stores are looked up inside the callbacks, so connecting the ports creates none of them; each is
 * needed only once its port is used.
 */
export function installCore(): void {
  connectPort(versionPort, { running: () => useVersionStore() })
  connectPort(regionSwitchPort, {
    signOut: (reason) => useAuthStore().logout(reason),
    reinitializeClient: () => request.reinitialize(),
    // Reads the route at each call, so the answer follows navigation.
    isPageOfAnyRegion: () => accountPort.currentRoute().name === RouteName.CALL_LINK_GUEST,
  })
  connectPort(requestDiagnosticsPort, {
    startRequestDiagnostic,
    finishRequestDiagnostic,
    copyRealtimeDiagnosticCause,
    reportRequestNetworkError,
  })
  connectPort(accountContextPort, {
    // Null in the personal workspace, even if the store still holds an id. addWorkspace then adds
    // no header for a call without a snapshot. A late refusal of organisation 42 compares "42"
    // with "null", counts as left, and reaches neither handler below.
    currentEnterpriseAccountId: () => {
      const context = useAccountContextStore()
      return context.isEnterpriseContext ? context.currentEnterpriseAccountId : null
    },
    handleEnterpriseAccountNotFound: (message) =>
      useAccountContextStore().handleEnterpriseAccountNotFound(message),
    handleNoPermission: (message) => useAccountContextStore().handleNoPermission(message),
  })
  connectPort(onboardingPort, {
    // Unwraps the ref at call time; handing over its value here would freeze the answer.
    isOnboardingLightActive: () => isOnboardingLightActive.value,
    // The async wrapper gives the port a promise, and turns a throw into a rejection.
    experimentCredential: async () => experimentCredential(),
    recordExperiment,
  })
  connectPort(experimentPort, { recordExperiment })
}
