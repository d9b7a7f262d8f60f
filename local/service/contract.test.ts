import { readdirSync } from 'node:fs'
import * as v from 'valibot'
import { describe, expect, it } from 'vitest'
import { defineCall, object } from '../../src/shared/service/contract'
import { areas } from './areas/index'
import { callsIn, serve } from './contract'
import type { Answer, Call, Fields } from './http'
import { World } from './world'

const CONTRACT = new URL('../../src/shared/service/', import.meta.url)

async function routesOfContract(): Promise<string[]> {
  const files = readdirSync(CONTRACT, { recursive: true, encoding: 'utf8' })
  const sources = files.filter((name) => name.endsWith('.ts') && !name.endsWith('.test.ts'))
  const modules: object[] = await Promise.all(sources.map((name) => import(new URL(name, CONTRACT).href)))
  return modules.flatMap(callsIn).map(({ route }) => route)
}

it('serves every call of the contract once, and no call beside it', async () => {
  const world = new World()
  const served = areas.flatMap((area) => Object.keys(area(world)))
  expect(served.toSorted()).toEqual((await routesOfContract()).toSorted())
})

it('knows no call under two spellings of its parameters', async () => {
  const shapes = (await routesOfContract()).map((route) => route.replaceAll(/\{\w+\}/g, '{}'))
  expect(shapes.filter((shape, index) => shapes.indexOf(shape) !== index)).toEqual([])
})

describe('a served call', () => {
  const rename = defineCall('PUT /name', {
    body: object({ name: v.string() }),
    answer: object({ length: v.number() }),
  })

  function ask(body: Fields, answer: Answer<{ length: number }>) {
    const routes = serve({ rename }, { 'PUT /name': () => answer })
    return routes['PUT /name']!({ body } as Call)
  }

  it('refuses a body that breaks the contract', async () => {
    expect(await ask({ nam: 'Ada' }, { data: { length: 3 } })).toMatchObject({ code: 400 })
  })

  it('fails on an answer that breaks the contract once it is JSON', async () => {
    await expect(ask({ name: 'Ada' }, { data: { length: Infinity } })).rejects.toThrow(/PUT \/name.*length/)
  })

  it.each([{ data: { length: 3 } }, { code: 7, msg: 'Taken' }, { plain: 'Ada', type: 'text/plain' }])(
    'lets %j pass',
    async (answer) => {
      expect(await ask({ name: 'Ada' }, answer)).toEqual(answer)
    },
  )
})
