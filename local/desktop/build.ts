/** The shell for an installed browser: the same sources, with the modules of this folder in Electron's place. */
import { build } from 'esbuild'
import { buildShell, inProject, type ShellBuild } from '../../tools/shell/buildShell'

const withElectron = (path: string) => ({ external: [], alias: { electron: inProject(path) } })

export async function buildShellForBrowser({ outdir, settings }: ShellBuild): Promise<void> {
  await Promise.all([
    buildShell({
      outdir,
      settings,
      host: {
        main: withElectron('local/desktop/electron/index.ts'),
        preload: { ...withElectron('local/desktop/page/electron.ts'), platform: 'browser', format: 'iife' },
      },
    }),
    build({
      entryPoints: [inProject('local/desktop/page/pageWorld.ts')],
      outdir,
      bundle: true,
      format: 'iife',
      target: 'es2022',
      logLevel: 'warning',
    }),
  ])
}
