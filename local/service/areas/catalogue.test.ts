/*
 * Checks the catalogues, the assistant's keywords and the update offer by calling a running local
 * service. One service and one client are shared by all tests, so the world is reset before each
 * of them. Replies are read from the data of the envelope, as a client would see them.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { startService, type LocalService } from '../server'
import { clientOf } from '../testing'

let service: LocalService
let client: ReturnType<typeof clientOf>
beforeAll(async () => {
  service = await startService()
  client = clientOf(service)
})
afterAll(() => service.close())
beforeEach(() => service.world.reset())

/**
 * Describes only the fields read below; the replies hold more.
 */
interface Catalogue {
  models: { publicModelCode: string }[]
  modes: { pair: { bySource: Record<string, { targets: Record<string, { candidates: string[] }> }> } }
  languages: { code: string }[]
}
interface Voices {
  languages: Record<string, { voiceKeys: string[]; defaultVoiceKey: string; cloneProviders: string[] }>
  voices: Record<string, { previewUrls: Record<string, string> }>
}

// Each row gives a region, its models in the order listed, the candidates from Chinese to English
// in order of preference, and the providers for cloning a German voice.
it.each([
  ['cn', ['1.0', '1.1', '1.1B2'], ['1.1B2', '1.1', '1.0'], ['qwen_audio']],
  ['global', ['1.1', '1.1B2'], ['1.1', '1.1B2'], ['fish', 'qwen_audio']],
])('offers in region %s only what it describes', async (region, codes, chineseToEnglish, cloneProviders) => {
  const headers = { 'x-region': region }
  const get = async (path: string) => (await client.call('GET', path, { headers })).envelope.data
  const { models, modes, languages } = (await get('/api/realtime/catalog')) as unknown as Catalogue
  expect(models.map((model) => model.publicModelCode)).toEqual(codes)
  const { bySource } = modes.pair
  expect(bySource.zh!.targets.en!.candidates).toEqual(chineseToEnglish)
  // Compares order as well: sources must appear in the same order as the languages listed.
  expect(Object.keys(bySource)).toEqual(languages.map(({ code }) => code))
  const cells = Object.values(bySource).flatMap(({ targets }) => Object.values(targets))
  // Works in both directions: no pair may name a model that is not described, and no described
  // model may be without a pair. As sets, the two sides may differ in order.
  expect(new Set(cells.flatMap(({ candidates }) => candidates))).toEqual(new Set(codes))

  const catalogue = (await get('/api/tts/catalog?scope=product&locale=de-DE')) as unknown as Voices
  expect(catalogue).toMatchObject({ scope: 'product', schemaVersion: 2, region, locale: 'de-DE' })
  const { voiceKeys, defaultVoiceKey, ...german } = catalogue.languages.de!
  expect(german.cloneProviders).toEqual(cloneProviders)
  // Every voice a language names needs an entry of its own, while voices beyond those are allowed.
  expect(Object.keys(catalogue.voices)).toEqual(expect.arrayContaining([...voiceKeys, defaultVoiceKey]))
  // Fetches the address itself, which shows that it leads to audio and is not just filled in.
  const preview = await fetch(catalogue.voices[defaultVoiceKey]!.previewUrls.de!)
  expect(preview.headers.get('content-type')).toBe('audio/mpeg')
})

// Goes through both ways of writing: a text creates two entries, then one is added, one replaced
// and one removed.
it('keeps keywords as entries and as one text', async () => {
  const token = await client.signIn()
  const path = '/api/user/ai-config/keywords'
  await client.call('POST', '/api/user/ai-config', { token, body: { keywords: 'Ningbo = 宁波, customs' } })
  await client.call('POST', path, { token, body: { entries: [{ hotWord: 'crew' }] } })
  await client.call('PUT', path, {
    token,
    body: { originalHotWord: 'customs', hotWord: 'customs office', targetWord: '海关' },
  })
  // The reply to the last call holds the whole record, so this one look covers all four changes.
  // "customs office" standing second shows that a replaced keyword keeps its place.
  const { envelope } = await client.call('DELETE', path, { token, body: { originalHotWord: 'crew' } })
  expect(envelope.data).toMatchObject({
    keywords: 'Ningbo = 宁波,customs office = 海关',
    keywordEntries: [{ hotWord: 'Ningbo', targetWord: '宁波', source: 'manual' }, { source: 'manual' }],
  })
})

it('offers an update to the platform and the versions that it is for', async () => {
  service.world.settings.updates = [{ platform: 'windows', versionCode: 300_100, versionName: '3.1.0' }]
  // Returns the data alone, which is null when there is nothing to offer.
  const check = async (platform: string, versionCode: number) =>
    (await client.call('POST', '/api/appVersion/checkUpdate', { body: { platform, versionCode } })).envelope
      .data
  // 300_000 is below the offered 300_100, so the update applies.
  expect(await check('windows', 300_000)).toMatchObject({ versionName: '3.1.0' })
  // The same version needs no update, and an older one on another platform gets none either.
  expect([await check('windows', 300_100), await check('mac', 300_000)]).toEqual([null, null])
})
