/*
 * Runs the echo check against a port filled by each case and looks at which toast comes out. The
 * columns give captured system sound, mode, source language, the panels that speak and the start
 * of the expected text, or undefined for silence.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { t } from '@/locales'
import { checkEchoRiskWarning, echoRiskPort } from './echoRisk'
import { toast } from './toast'

/**
 * A copy of the functions, since the cases write into the shared port itself.
 */
const defaults = { ...echoRiskPort }
afterEach(() => {
  Object.assign(echoRiskPort, defaults)
  vi.restoreAllMocks()
})

it.each<[string, boolean, string, string, number[], string | undefined]>([
  ['one way, found out, spoken', true, 'one_way', 'auto', [0, 1], 'Auto source detection'],
  ['one way from a fixed language', true, 'one_way', 'en', [0], undefined],
  ['a pair that both speak', true, 'pair', 'en', [0, 1], 'To avoid echo issues'],
  ['a pair of which one speaks', true, 'pair', 'en', [1], undefined],
  ['several targets', true, 'multi_target', 'auto', [0, 1], undefined],
  ['the microphone alone', false, 'pair', 'en', [0, 1], undefined],
])('%s', (_what, system, mode, source, speaking, expected) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const warning = vi.spyOn(toast, 'warning').mockReturnValue({ close: () => {} })
  Object.assign(echoRiskPort, {
    capturesSystemSound: () => system,
    mode: () => mode,
    sourceLanguage: () => source,
    speaks: (panel: number) => speaking.includes(panel),
  })
  checkEchoRiskWarning(t)
  // Compares the whole list of calls: one fitting toast gives `[true]`, silence gives `[]`, and a
  // second toast or another text fails.
  expect(warning.mock.calls.map(([text]) => String(text).startsWith(expected ?? '-'))).toEqual(
    expected ? [true] : [],
  )
})

it('keeps to itself what goes wrong', () => {
  const error = vi.spyOn(console, 'error').mockImplementation(() => {})
  // This is the first function the check asks, so it fails before any decision.
  echoRiskPort.capturesSystemSound = () => {
    throw new Error('no store yet')
  }
  expect(() => checkEchoRiskWarning(t)).not.toThrow()
  expect(error).toHaveBeenCalledOnce()
})
