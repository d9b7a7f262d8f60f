/** Who this machine is to the service. A slow or failing probe never makes the question fail. */
import { readFile } from 'node:fs/promises'
import type { AccessDeviceType, DesktopDeviceIdentity } from '@shared/desktop/system'
import { answerOr } from '@shared/util/time'
import type { HardwareProbe } from './hardwareId'

const PROBE_INTERVAL_MS = 15_000
const PROBE_WAIT_MS = 1000
/**
 * It checks length and characters only: 36 hex digits or hyphens in either case, wherever the
 * hyphens stand.
 */
const INSTALLATION_ID = /^[0-9a-f-]{36}$/i

export async function readInstallationId(file: string): Promise<string | null> {
  try {
    const id = (await readFile(file, 'utf8')).trim()
    return INSTALLATION_ID.test(id) ? id : null
  } catch {
    return null // older versions left none here
  }
}

interface IdentityOptions {
  hardwareType: AccessDeviceType
  installationFile: string
  probe(): Promise<HardwareProbe>
  now?(): number
}

export function createDeviceIdentity({
  hardwareType,
  installationFile,
  probe,
  now = Date.now,
}: IdentityOptions) {
  let hardwareId: string | null = null
  let isGivenUp = false
  let running: Promise<void> | null = null
  // Lies before any clock reading, so the first question starts a probe at once.
  let nextProbeAt = -Infinity

  async function runProbe(): Promise<void> {
    const { id, retryable } = await probe()
    hardwareId = id
    isGivenUp = !id && !retryable
    running = null
  }

  // The interval counts from the start of a probe, not its end. One that starts at 0 and fails at
  // 5,000 as retryable blocks new ones until 15,000. An id that was found, or a final "none", ends
  // probing for good.
  function startProbe(): void {
    if (hardwareId || isGivenUp || running || now() < nextProbeAt) return
    nextProbeAt = now() + PROBE_INTERVAL_MS
    running = runProbe()
  }

  // Only the waiting is limited. The probe itself runs on, and its id serves a later question.
  async function waitForProbe(): Promise<void> {
    if (!running) return
    await answerOr(PROBE_WAIT_MS, running, undefined)
  }

  return {
    async readAccessDeviceIdentity(): Promise<DesktopDeviceIdentity | null> {
      // Reading starts before the wait for the probe, so the two overlap. It answers null instead
      // of rejecting, so it can be awaited late.
      const installation = readInstallationId(installationFile)
      startProbe()
      await waitForProbe()
      const installationId = await installation
      if (hardwareId) {
        return { type: hardwareType, id: hardwareId, ...(installationId && { legacyId: installationId }) }
      }
      return installationId ? { type: 'desktop_installation', id: installationId } : null
    },
  }
}
