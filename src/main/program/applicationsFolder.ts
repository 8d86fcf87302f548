import type { DesktopHost, HostDialogs } from '@loomwell/desktop-host'

/**
 * Updates install only into the Applications folder of macOS, so a program that runs from elsewhere
 * offers to move there. Returns whether it moved; the moved copy then starts by itself.
 */
export async function ensureRunningFromApplications({
  app,
  dialogs,
}: DesktopHost): Promise<boolean> {
  const folder = app.applicationsFolder
  if (!folder || !app.isPackaged || folder.isRunningFromIt()) return false
  const answer = await dialogs.showMessage({
    kind: 'warning',
    message: 'Move Loomwell to your Applications folder?',
    detail:
      "Loomwell is running from outside Applications, so automatic updates can't install. Move it to Applications to keep it up to date.",
    buttons: ['Move to Applications', 'Not Now'],
    defaultButton: 0,
    cancelButton: 1,
  })
  if (answer !== 0) return false
  try {
    return await folder.move((existing) => resolveConflict(dialogs, existing))
  } catch (error) {
    console.warn('Failed to move Loomwell to Applications folder.', error)
    await dialogs.showMessage({
      kind: 'error',
      message: "Couldn't move Loomwell to Applications.",
      detail: 'Please drag Loomwell into your Applications folder manually, then reopen it.',
      buttons: ['OK'],
      defaultButton: 0,
      cancelButton: 0,
    })
    return false
  }
}

/** Returns whether the copy in the Applications folder is to be replaced. */
async function resolveConflict(
  dialogs: HostDialogs,
  existing: 'present' | 'running',
): Promise<boolean> {
  if (existing === 'running') {
    await dialogs.showMessage({
      kind: 'warning',
      message: 'Loomwell is already running from Applications.',
      detail: 'Quit the copy in your Applications folder, then try again.',
      buttons: ['OK'],
      defaultButton: 0,
      cancelButton: 0,
    })
    return false
  }
  const answer = await dialogs.showMessage({
    kind: 'question',
    message: 'Replace the existing Loomwell?',
    detail: 'A copy of Loomwell is already in Applications. Replace it with this version?',
    buttons: ['Replace', 'Cancel'],
    defaultButton: 0,
    cancelButton: 1,
  })
  return answer === 0
}
