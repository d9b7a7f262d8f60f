/*
 * Plays recordings through real grants and files, from the request to the bytes of the answer.
 * Each test starts with play, which records a sound, opens a grant for it and gives a function
 * that sends requests to that grant's address. The tests then compare ranges with the file on
 * disk, replace grants while a body is still being read, and cut the file under an open grant.
 */
import { readFileSync, truncateSync } from 'node:fs'
import { expect, it, onTestFinished } from 'vitest'
import { buildWavHeader } from '@shared/util/wav'
import { createFixture, OWNER, SCOPE, sound } from '../testing/fixture'
import { RecordingPlaybackGrants } from './grants'

/**
 * 200,000 samples of two bytes, and a header of 44.
 */
const SIZE = 400_044

async function play() {
  const fixture = await createFixture()
  const id = await fixture.record(1, sound(200_000, 0x1234))
  const grants = new RecordingPlaybackGrants(fixture.storage)
  onTestFinished(() => grants.revoke())
  const url = await grants.authorize(SCOPE, id, OWNER)
  const ask = (init?: RequestInit, address = url) => grants.handle(new Request(address, init))
  return { ...fixture, id, grants, url, ask }
}

it('serves ranges, and refuses absurd ones', async () => {
  const { ask, path, id } = await play()
  const file = readFileSync(path(`${id}.wav`))
  expect(file.equals(Buffer.from(await ask().arrayBuffer()))).toBe(true)
  // The last two reach beyond the file and are cut to it. Four hundred nines become Infinity as a
  // number, which the smaller file end replaces.
  for (const [range, start, end] of [
    ['0-0', 0, 0],
    ['40-47', 40, 47],
    ['-500', SIZE - 500, SIZE - 1],
    ['-999999999', 0, SIZE - 1],
    [`70001-${'9'.repeat(400)}`, 70_001, SIZE - 1],
  ] as const) {
    const answer = ask({ headers: { range: `bytes=${range}` } })
    expect([answer.status, answer.headers.get('content-range')]).toEqual([
      206,
      `bytes ${start}-${end}/${SIZE}`,
    ])
    expect(file.subarray(start, end + 1).equals(Buffer.from(await answer.arrayBuffer()))).toBe(true)
  }
  // The first starts one byte past the last, and -0 asks for no bytes at all. Lists and exponents
  // don't fit the pattern.
  for (const range of [`${SIZE}-`, '9-8', '-', '-0', '0-1,4-5', '1e3-', `${'9'.repeat(400)}-`]) {
    const answer = ask({ headers: { range: `bytes=${range}` } })
    expect([answer.status, answer.headers.get('content-range')]).toEqual([416, `bytes */${SIZE}`])
  }
})

it('answers only to the grant that a window holds now', async () => {
  const { ask, url, id, grants, machine } = await play()
  const status = (address = url, method = 'HEAD'): number => ask({ method }, address).status
  const others = [`${url}?a`, url.replace('audio', 'other'), `rovuze-recording://audio/${id}`]
  expect([status(), status(url, 'POST'), ...others.map((one) => status(one))]).toEqual([
    200, 405, 403, 403, 403,
  ])
  // The grant still exists, but its scope now gives another key.
  machine.environment = 'test'
  expect(status()).toBe(403)
  machine.environment = 'production'

  const ofOtherWindow = await grants.authorize(SCOPE, id, 2)
  const underWay = ask()
  // Both start in the same tick, so the second raises the window's generation while the first is
  // still opening its file.
  const [overtaken, newest] = [grants.authorize(SCOPE, id, OWNER), grants.authorize(SCOPE, id, OWNER)]
  await expect(overtaken).rejects.toThrow('Recording authorization revoked')
  await expect(underWay.arrayBuffer()).rejects.toThrow('revoked')
  expect([status(), status(await newest), status(ofOtherWindow)]).toEqual([403, 200, 200])
})

it('does not pass off a file that was cut as whole, and plays what is left of it', async () => {
  const { ask, path, id, grants } = await play()
  // The open grant goes on promising 400,044 bytes. A new one finds 99,957 after the header and
  // drops the odd byte, which leaves 49,978 samples.
  truncateSync(path(`${id}.wav`), 100_001)
  await expect(ask().arrayBuffer()).rejects.toThrow('Recording truncated')
  const rest = await ask({}, await grants.authorize(SCOPE, id, OWNER)).arrayBuffer()
  expect(Buffer.from(rest)).toEqual(Buffer.concat([buildWavHeader(99_956, 16_000), sound(49_978, 0x1234)]))
})
