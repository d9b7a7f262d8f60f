import { buildSync } from 'esbuild'
import type { BrowserContext } from 'playwright-core'
import type { FakePhone, PhonePlatform } from '../../local/phone'

declare global {
  /** In the pages of a context that `putIntoPhone` has prepared. */
  const fakePhone: FakePhone
}

/** From now on the context's pages run in a phone shell, which a test plays through `fakePhone`. */
export async function putIntoPhone(
  context: BrowserContext,
  platform: PhonePlatform,
  capabilities: readonly string[] = [],
): Promise<void> {
  const contents = `
    import { createPhone } from './local/phone'
    globalThis.fakePhone = createPhone(${JSON.stringify(platform)}, ${JSON.stringify(capabilities)})
    fakePhone.install()`
  const { outputFiles } = buildSync({ stdin: { contents, resolveDir: '.' }, bundle: true, write: false })
  await context.addInitScript(outputFiles[0]!.text)
}
