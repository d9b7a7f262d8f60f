/** How this shell came onto the machine, and so whether it may replace itself. */
import { win32 } from 'node:path'
import type { BuildEnvironment } from '@shared/desktop/buildSettings'
import type { ShellUpdateChannel } from '@shared/desktop/updates'
import { type RunTool, runTool, windowsSystemFolder } from '../device/systemTools'

const INSTALL_KEY = 'HKCU\\Software\\VavuzeZI\\InstallMetadata'
const CHANNEL_VALUE = /DistributionChannel\s+REG_SZ\s+([^\r\n]+)/i
/** Their feeds would move them to another stage. */
const NEVER_UPDATED: readonly BuildEnvironment[] = ['development', 'test-global', 'pre-cn', 'pre-global']

export interface Installation {
  system: NodeJS.Platform
  environment: BuildEnvironment
  /** A package of the Mac App Store or the Microsoft Store, which the store updates. */
  isStorePackage: boolean
}

export interface Distribution {
  channel: ShellUpdateChannel
  supported: boolean
  developmentDisabled: boolean
}

/** The Microsoft Store also offers an ordinary installer, which leaves a mark. */
async function cameByStoreInstaller(run: RunTool): Promise<boolean> {
  try {
    const program = win32.join(windowsSystemFolder(), 'reg.exe')
    const output = await run(program, ['query', INSTALL_KEY, '/v', 'DistributionChannel'])
    return CHANNEL_VALUE.exec(output)?.[1]?.trim().toLowerCase() === 'msstore'
  } catch {
    return false // the tool fails where there is no such value
  }
}

async function findChannel(
  { system, isStorePackage }: Installation,
  run: RunTool,
): Promise<ShellUpdateChannel> {
  if (system === 'darwin') return isStorePackage ? 'mas' : 'direct'
  if (system !== 'win32') return 'unsupported'
  return isStorePackage || (await cameByStoreInstaller(run)) ? 'msstore' : 'direct'
}

export async function findDistribution(installation: Installation, run = runTool): Promise<Distribution> {
  const { environment, isStorePackage } = installation
  const channel = await findChannel(installation, run)
  return {
    channel,
    supported: channel !== 'unsupported' && !isStorePackage && !NEVER_UPDATED.includes(environment),
    developmentDisabled: environment === 'development',
  }
}
