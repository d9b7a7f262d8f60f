/** What `electron-builder` needs beside a built shell to make installers of it. */
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Configuration } from 'electron-builder'
import { type BuildSettings, isSwitchable, ownAppUrl } from '../../src/shared/desktop/buildSettings'
import { PRODUCT_NAME } from '../../src/shared/productName'
import { inProject } from './buildShell'

const RESOURCES = 'packaging'
const ENTITLEMENTS = `${RESOURCES}/entitlements.mac.plist`

/** Under the hardened runtime the engine needs the first, and every capture the second. */
const ENTITLED = ['com.apple.security.cs.allow-jit', 'com.apple.security.device.audio-input']

/** Programs that are built on their own system, and left in `desktop-build`. */
const native = (from: string, to = from) => ({ from: inProject(`desktop-build/${from}`), to })

const packagingConfiguration = (settings: BuildSettings, electronVersion: string): Configuration => ({
  appId: settings.appId,
  productName: PRODUCT_NAME,
  electronVersion,
  artifactName: '${name}-${version}-${os}-${arch}.${ext}',
  directories: { buildResources: RESOURCES, output: 'installers' },
  files: ['package.json', 'main.mjs', 'preload.cjs', 'scriptHost.cjs'],
  npmRebuild: false,
  // The updater checks a package's signature only where the running application has one.
  forceCodeSigning: !isSwitchable(settings.environment),
  // This has the feed's files written. Which feed an application asks, the service tells it.
  publish: { provider: 'generic', url: new URL('/updates', ownAppUrl(settings)).href },
  electronFuses: {
    // Or any other program could have its scripts run with the application's own permission for the microphone.
    runAsNode: false,
    enableNodeOptionsEnvironmentVariable: false,
    enableNodeCliInspectArguments: false,
    enableCookieEncryption: true,
    enableEmbeddedAsarIntegrityValidation: true,
    onlyLoadAppFromAsar: true,
    grantFileProtocolExtraPrivileges: false,
  },
  mac: {
    // Updates come as the archive.
    target: ['dmg', 'zip'].map((target) => ({ target: target as 'dmg' | 'zip', arch: ['arm64', 'x64'] })),
    category: 'public.app-category.productivity',
    icon: `${RESOURCES}/icon-mac.svg`,
    hardenedRuntime: true,
    entitlements: ENTITLEMENTS,
    entitlementsInherit: ENTITLEMENTS,
    extendInfo: {
      NSMicrophoneUsageDescription: `${PRODUCT_NAME} listens to the microphone to translate what is said.`,
      NSAudioCaptureUsageDescription: `${PRODUCT_NAME} listens to the computer's sound to translate calls and videos.`,
    },
    extraResources: [
      { from: 'native-helpers', to: 'mac-native-helpers' },
      native('mac-native-helpers'),
      native('mac-native-modules'),
    ],
  },
  win: {
    target: [{ target: 'nsis', arch: ['x64'] }],
    icon: `${RESOURCES}/icon.svg`,
    extraResources: [
      { from: 'native-helpers', to: 'win-native-helpers' },
      native('win-native-helpers'),
      native('win-virtual-mic-driver/current', 'win-virtual-mic-driver'),
    ],
  },
})

const entitlements = (): string => `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
<dict>
${ENTITLED.map((name) => `  <key>${name}</key><true/>`).join('\n')}
</dict>
</plist>
`

export async function writePackaging(outdir: string, settings: BuildSettings): Promise<void> {
  const electron = await readFile(inProject('node_modules/electron/package.json'), 'utf8')
  const { version } = JSON.parse(electron) as { version: string }
  const icon = await readFile(inProject('client/public/icon.svg'), 'utf8')
  const files = {
    'electron-builder.json': `${JSON.stringify(packagingConfiguration(settings, version), null, 2)}\n`,
    [ENTITLEMENTS]: entitlements(),
    [`${RESOURCES}/icon.svg`]: icon,
    // Icons of the Dock keep a tenth of their size free on every side.
    [`${RESOURCES}/icon-mac.svg`]: icon.replace('viewBox="0 0 64 64"', 'viewBox="-8 -8 80 80"'),
  }
  await mkdir(join(outdir, RESOURCES), { recursive: true })
  await Promise.all(Object.entries(files).map(([name, text]) => writeFile(join(outdir, name), text)))
}
