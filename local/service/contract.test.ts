/*
 * Compares the routes that the areas serve with those that the contract files export, then tries
 * `serve` on a small call made up for the purpose. The first two tests work on route strings alone
 * and send no request. The others run a wrapped handler directly, with a query and body in place
 * of a full call, to see what is refused, what throws and what passes unchanged.
 */
import { readdirSync } from 'node:fs'
import * as v from 'valibot'
import { describe, expect, it } from 'vitest'
import { defineCall, object, optional } from '../../src/shared/service/contract'
import { areas } from './areas/index'
import { callsIn, serve } from './contract'
import type { Answer, Call, Fields } from './http'
import { World } from './world'

const CONTRACT = new URL('../../src/shared/service/', import.meta.url)

async function routesOfContract(): Promise<string[]> {
  const files = readdirSync(CONTRACT, { recursive: true, encoding: 'utf8' })
  // Test files are left out, since importing one would register its tests here.
  const sources = files.filter((name) => name.endsWith('.ts') && !name.endsWith('.test.ts'))
  const modules: object[] = await Promise.all(sources.map((name) => import(new URL(name, CONTRACT).href)))
  return modules.flatMap(callsIn).map(({ route }) => route)
}

it('serves every call of the contract once, and no call beside it', async () => {
  const world = new World()
  const served = areas.flatMap((area) => Object.keys(area(world)))
  // Sorted lists are compared rather than sets, so a route that two areas serve shows up as a
  // surplus entry.
  expect(served.toSorted()).toEqual((await routesOfContract()).toSorted())
})

it('knows no call under two spellings of its parameters', async () => {
  // "GET /a/{id}" and "GET /a/{name}" both become "GET /a/{}", which the filter below reports as a
  // repeat.
  const shapes = (await routesOfContract()).map((route) => route.replaceAll(/\{\w+\}/g, '{}'))
  expect(shapes.filter((shape, index) => shapes.indexOf(shape) !== index)).toEqual([])
})

describe('a served call', () => {
  const rename = defineCall('PUT /name', {
    query: object({ list: v.number(), force: optional(v.boolean()) }),
    body: object({ name: v.string(), note: optional(v.string()) }),
    answer: object({ length: v.number(), note: optional(v.string()) }),
  })

  function ask(body: Fields, answer: Answer<{ length: number }>, query = 'list=7&force=true') {
    const routes = serve({ rename }, { 'PUT /name': () => answer })
    return routes['PUT /name']!({ body, query: new URLSearchParams(query) } as unknown as Call)
  }

  // The empty query raises no fault about `list`, because parameters that are absent aren't
  // checked.
  it.each([
    [{ nam: 'Ada' }, '', 'name: expected "name"'],
    [{ name: 'Ada', note: 1 }, '', 'note: expected string'],
    [{ name: 'Ada' }, 'list=all', 'list: expected number'],
    [{ name: 'Ada' }, 'list=7&force=maybe', 'force: expected boolean'],
  ])('refuses the body %j with the query "%s"', async (body, query, fault) => {
    const msg = `Invalid request (${fault})`
    expect(await ask(body, { data: { length: 3 } }, query)).toEqual({ code: 400, msg })
  })

  it('fails on an answer that breaks the contract once it is JSON', async () => {
    // Infinity is a number to the compiler but becomes null in JSON, so only a check of the
    // serialised answer can catch it.
    await expect(ask({ name: 'Ada' }, { data: { length: Infinity } })).rejects.toThrow(/PUT \/name.*length/)
    const data = { length: 3, note: 1 as unknown as string }
    await expect(ask({ name: 'Ada' }, { data })).rejects.toThrow(/PUT \/name.*note/)
  })

  // Only the first is held against the answer schema; answers with `code` or `plain` skip that
  // check.
  it.each([{ data: { length: 3 } }, { code: 7, msg: 'Taken' }, { plain: 'Ada', type: 'text/plain' }])(
    'lets %j pass',
    async (answer) => {
      expect(await ask({ name: 'Ada' }, answer)).toEqual(answer)
    },
  )
})
