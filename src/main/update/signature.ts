/** Whether an installer for Windows was signed by whoever signed this application. */
import { parseDn } from 'builder-util-runtime'
import { powerShellPath } from '../device/hardwareId'
import { type RunTool, runTool } from '../device/systemTools'
import { errorText } from '../errorText'

/** A big package, and a certificate whose revocation must be looked up. */
const LIMIT_MS = 60_000
const PACKAGE_VARIABLE = 'ROVUZE_UPDATE_PACKAGE'

/**
 * The package is named in a variable, so no name can become a part of the command. The signer is written as
 * character codes, because the encoding of the output depends on the machine.
 */
const QUESTION = [
  "$ErrorActionPreference = 'Stop'",
  `$signature = Get-AuthenticodeSignature -LiteralPath $env:${PACKAGE_VARIABLE}`,
  '[string]$signature.Status',
  "[int[]][char[]]$signature.SignerCertificate.Subject -join ' '",
].join('; ')

/** PowerShell 7 leaves its own modules in this variable, with which the system's PowerShell can't work. */
const environmentFor = (packagePath: string): NodeJS.ProcessEnv => ({
  ...Object.fromEntries(Object.entries(process.env).filter(([name]) => !/^PSModulePath$/i.test(name))),
  [PACKAGE_VARIABLE]: packagePath,
})

/** A publisher is a whole distinguished name, or the common name alone. */
function isSignedBy(publisher: string, subject: Map<string, string>): boolean {
  const parts = parseDn(publisher)
  if (!parts.size) return publisher !== '' && subject.get('CN') === publisher
  return [...parts].every(([name, value]) => subject.get(name) === value)
}

/** Gives the reason for which the package must not be installed, or null. What can't be verified is refused. */
export async function verifyUpdateCodeSignature(
  publishers: string[],
  packagePath: string,
  run: RunTool = runTool,
): Promise<string | null> {
  try {
    const args = ['-NoLogo', '-NoProfile', '-NonInteractive', '-InputFormat', 'None', '-Command', QUESTION]
    const output = await run(powerShellPath(), args, { timeout: LIMIT_MS, env: environmentFor(packagePath) })
    const [status, ...signerCodes] = output.trim().split(/\s+/)
    if (status !== 'Valid') return `the signature is ${status || 'unknown'}`
    const signer = String.fromCharCode(...signerCodes.map(Number))
    const subject = parseDn(signer)
    return publishers.some((publisher) => isSignedBy(publisher, subject)) ? null : `it is signed by ${signer}`
  } catch (error) {
    return `the signature could not be verified: ${errorText(error)}`
  }
}
