import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { DesktopHost } from '@loomwell/desktop-host'
import { normalizeDeploymentBaseUrl } from '@shared/loomwellProtocol/deploymentUrl'
import { authWindowTargetSize, mainWindowMinSize } from '@shared/mainWindowSizes'
import { releaseIdentity } from '@shared/releaseIdentity'
import { wordWriteFailure } from '../files/writeFailure'
import { findDeployment } from './deploymentArgument'
import { ensureRunningFromApplications } from './applicationsFolder'
import type { Program, ProgramOptions } from './run'

/** Brings the program up. Resolves when it runs, or when this launch has nothing to do. */
export async function startProgram(options: ProgramOptions): Promise<void> {
  const { host } = options
  const { app } = host
  const dataDirectory = introduce(host)
  host.connections.followBrowser('/v1/health')
  let isEnding = false
  app.onShutdown(() => {
    isEnding = true
  })
  let begin = (_program: Program) => {}
  const running = new Promise<Program>((resolve) => {
    begin = resolve
  })
  app.onOpenLink((link) => {
    void running.then((program) => program.followLink(link))
  })

  const refusal = refuseDeployment(app.launchArguments)
  if (refusal) {
    console.error(refusal)
    app.quit()
    return
  }
  if (await ensureRunningFromApplications(host)) return
  const isOnlyInstance = await app
    .lockSingleInstance((launchArguments) => {
      void running.then((program) => program.followSecondLaunch(launchArguments))
    })
    .catch((error: unknown) => tellUnwritable(host, dataDirectory, error))
  if (!isOnlyInstance) {
    // Whoever started a deployment for this launch must keep it for the window that shows it now.
    if (isOnlyInstance === false && !isEnding) process.send?.('handed over')
    app.quit()
    return
  }

  // Nothing takes longer than the first window, so the rest of the program loads meanwhile. It loads no
  // earlier: the instance before this one may have written its files until it ended.
  if (!app.startsHidden) {
    host.windows.openAhead({
      ...authWindowTargetSize,
      minWidth: mainWindowMinSize.width,
      minHeight: mainWindowMinSize.height,
    })
  }
  const { openProgram } = await import('./run')
  if (isEnding) return
  app.registerLinkScheme(releaseIdentity.protocol)
  const program = await openProgram(options, dataDirectory)
  begin(program)
  options.onOpened?.()
  // Sessions that begin now would miss the shutdown, which waits for their new tokens.
  if (!isEnding) await program.boot()
}

/** Says why the program cannot start. Even this window needs a place for its browser. */
async function tellUnwritable({ app, dialogs }: DesktopHost, directory: string, cause: unknown) {
  const failure = wordWriteFailure(cause, join(directory, 'instance'))
  console.error('[index] the program cannot start:', failure)
  const passing = mkdtempSync(join(tmpdir(), 'loomwell-'))
  process.once('exit', () => rmSync(passing, { recursive: true, force: true }))
  app.setDataDirectory(passing)
  const question = { kind: 'error', buttons: ['OK'], defaultButton: 0, cancelButton: 0 } as const
  const words = { message: 'Loomwell cannot start.', detail: failure.message }
  await dialogs.showMessage({ ...question, ...words }, null)
  return null
}

/** Returns what is wrong with the address that this launch names, if anything is. */
function refuseDeployment(launchArguments: readonly string[]): string | null {
  const address = findDeployment(launchArguments)
  try {
    if (address !== undefined) normalizeDeploymentBaseUrl(address)
    return null
  } catch (error) {
    return error instanceof Error ? error.message : String(error)
  }
}

/** Tells the system what this program is. Returns where it keeps everything for this user. */
function introduce({ app, platform }: DesktopHost): string {
  const directoryName = releaseIdentity.userDataDir + (app.isPackaged ? '' : '.dev')
  const dataDirectory = join(app.applicationData, directoryName)
  app.setDataDirectory(dataDirectory)
  if (platform === 'win32') app.setModelId(releaseIdentity.appId)
  return dataDirectory
}
