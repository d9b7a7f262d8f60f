/*
 * Checks which signatures let an update package through, with canned PowerShell output in place of
 * the real tool. The table covers the verdict for each kind of signer, where null means accepted.
 * The last test looks at the command itself and at how the package path reaches it.
 */
import { expect, it, vi } from 'vitest'
import type { RunTool } from '../device/systemTools'
import { verifyUpdateCodeSignature } from './signature'

/**
 * The quoted comma tests the parsing of names, and the `ü` the transport as character codes.
 */
const OURS = 'CN="Rovuze, Inc.", O="Rovuze, Inc.", L=Zürich, C=CH'
/**
 * Differs in the organisation alone, so comparing only the common name would accept it.
 */
const IMPOSTOR = 'CN="Rovuze, Inc.", O=Someone Else, L=Zürich, C=CH'

/** What PowerShell prints, over the lines of a narrow console. */
const answer = (status: string, signer = ''): string =>
  `${status}\r\n${Array.from(signer, (letter) => letter.charCodeAt(0)).join(' ')}\r\n`.replaceAll(
    ' 67 ',
    '\r\n67 ',
  )

// A full name must match in each part it lists, and further parts in the certificate do no harm.
// `Rovuze, Inc.` has no parts and is compared with the common name. Empty output has no status and
// reads as `unknown`.
it.each<[string, string[], string | Error, string | null]>([
  ['its publisher', [OURS], answer('Valid', OURS), null],
  ['a renewed certificate with more in it', [OURS], answer('Valid', `${OURS}, SERIALNUMBER=7`), null],
  ['the second of two publishers', ['CN=Old', 'Rovuze, Inc.'], answer('Valid', OURS), null],
  ['somebody of the same name', [OURS], answer('Valid', IMPOSTOR), 'Someone Else'],
  ['its publisher, and was changed since', [OURS], answer('HashMismatch', OURS), 'HashMismatch'],
  ['nobody', [OURS], answer('NotSigned'), 'NotSigned'],
  ['anybody, for an application without a publisher', [''], answer('Valid', OURS), 'Rovuze'],
  ['someone whom nobody can name', [OURS], '', 'unknown'],
  ['someone, on a machine without PowerShell', [OURS], new Error('spawn ENOENT'), 'ENOENT'],
])('judges a package signed by %s', async (_whom, publishers, output, refusal) => {
  const run = async (): Promise<string> => {
    if (output instanceof Error) throw output
    return output
  }
  const reason = await verifyUpdateCodeSignature(publishers, 'setup.exe', run)
  if (refusal) expect(reason).toContain(refusal)
  else expect(reason).toBeNull()
})

it('lets no name of a package become a part of the command', async () => {
  // Holds a straight and a curly quote, which PowerShell both takes as quotes, and a
  // subexpression.
  const path = "C:\\Users\\O’Neil'; calc; '\\$(calc)\\setup.exe"
  // Written in capitals, because names of Windows variables ignore case and the filter must too.
  vi.stubEnv('PSMODULEPATH', 'C:\\Program Files\\PowerShell\\7\\Modules')
  const run = vi.fn<RunTool>(async () => answer('Valid', OURS))
  await verifyUpdateCodeSignature([OURS], path, run)
  const [program, args, options] = run.mock.lastCall!
  expect(program).toMatch(/^[A-Z]:\\.+\\powershell\.exe$/)
  expect(args.join(' ')).not.toContain('calc')
  // The path has to arrive whole and unescaped, as the value of a variable.
  expect(Object.values(options!.env!)).toContain(path)
  expect(options!.env).not.toHaveProperty('PSMODULEPATH')
})
