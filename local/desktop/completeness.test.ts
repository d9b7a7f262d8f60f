/**
 * The shell is type-checked against Electron, and runs here on the stand-in. What the one has and the other
 * lacks would fail only at run time, often inside a `catch`. So the compiler is asked what the shell uses.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import ts from 'typescript'
import { expect, it } from 'vitest'

const STAND_IN = resolve('local/desktop/electron')

/** Events that no browser can tell of, or not before it is too late. */
const NEVER_EMITTED = ['activate', 'before-input-event', 'context-menu', 'display-removed', 'will-navigate']

const { config } = ts.readConfigFile('tsconfig.json', ts.sys.readFile)
const { options } = ts.parseJsonConfigFileContent(config, ts.sys, resolve('.'))
const program = ts.createProgram(['src/main/index.ts', join(STAND_IN, 'standIns.ts')], options)
const checker = program.getTypeChecker()

function standInMembers(): Map<string, Set<string>> {
  const list = program
    .getSourceFile(join(STAND_IN, 'standIns.ts'))!
    .statements.find(ts.isInterfaceDeclaration)!
  const membersOf = (owner: ts.Symbol) => checker.getTypeOfSymbol(owner).getProperties()
  const owners = checker.getTypeAtLocation(list).getProperties()
  return new Map(owners.map((owner) => [owner.name, new Set(membersOf(owner).map(({ name }) => name))]))
}

interface Use {
  owner: string
  member: string
  isCall: boolean
  event: string | undefined
}

function usesIn(node: ts.Node): Use[] {
  const inner: Use[] = []
  node.forEachChild((child) => void inner.push(...usesIn(child)))
  if (!ts.isPropertyAccessExpression(node)) return inner
  const declaration = checker.getSymbolAtLocation(node.name)?.declarations?.[0]
  if (!declaration?.getSourceFile().fileName.endsWith('/electron.d.ts')) return inner
  const member = node.name.text
  const [first] = ts.isCallExpression(node.parent) ? node.parent.arguments : []
  const use = {
    owner: ts.getNameOfDeclaration(declaration.parent as ts.Declaration)?.getText() ?? '',
    member,
    isCall: ts.isMethodDeclaration(declaration) || ts.isMethodSignature(declaration),
    event: /^on(ce)?$/.test(member) && first && ts.isStringLiteral(first) ? first.text : undefined,
  }
  return [...inner, use]
}

const uses = program
  .getSourceFiles()
  .filter(({ fileName }) => /(^|\/)src\/main\//.test(fileName) && !fileName.includes('node_modules'))
  .flatMap(usesIn)

it('has every member of Electron that the shell uses', () => {
  const members = standInMembers()
  // Fields of plain records, such as a rectangle's, have no owner in the list.
  const missing = uses.filter(({ owner, member, isCall }) => !(members.get(owner)?.has(member) ?? !isCall))
  expect(uses.map(({ member }) => member)).toContain('getOSProcessId')
  expect([...new Set(missing.map(({ owner, member }) => `${owner}.${member}`))]).toEqual([])
})

it('sends every event that the shell listens to, but for those that it can’t know of', () => {
  const sources = readdirSync(STAND_IN).map((name) => readFileSync(join(STAND_IN, name), 'utf8'))
  const heard = new Set(uses.flatMap(({ event }) => event ?? []))
  const unsent = [...heard].filter((event) => !sources.some((source) => source.includes(`'${event}'`)))
  expect(unsent.toSorted()).toEqual(NEVER_EMITTED)
})
