import { act, fireEvent, render, screen } from '@testing-library/react'
import { beforeEach, expect, it, vi } from 'vitest'
import type { InstallResult, LoomwellBridge, UpdaterState } from '@shared/bridge'
import { AppStatusBanners } from './AppStatusBanners'
import { createAutoUpdate } from './autoUpdate'

const quiet: UpdaterState = { installing: false, readyForRestart: false, error: null }
const failedCheck: UpdaterState = {
  ...quiet,
  checkError: true,
  error: 'Couldn’t check for updates.',
}

/** The main process, which tells what a test says. */
let tell: (state: UpdaterState) => void
let install: () => Promise<InstallResult>
let asked: string[]

beforeEach(async () => {
  asked = []
  const ask = (name: string) => async () => void asked.push(name)
  const updater: LoomwellBridge['updater'] = {
    onState(listener) {
      tell = (state) => act(() => listener(state))
      return () => undefined
    },
    getState: async () => quiet,
    check: ask('check'),
    dismissManualDownload: ask('dismissManualDownload'),
    openManualDownload: ask('openManualDownload'),
    quitAndInstall: () => install(),
  }
  const autoUpdate = createAutoUpdate(updater)
  autoUpdate.startAutoUpdateCheck()
  await expect.poll(() => asked).toEqual(['check'])
  render(<AppStatusBanners autoUpdate={autoUpdate} />)
})
const press = (name: string) => act(async () => void fireEvent.click(screen.getByText(name)))
const shown = () => document.body.textContent

it('keeps a notice away that the person has read, until it says something else', async () => {
  tell({ ...quiet, error: 'No room on the disk.' })
  expect(screen.getByRole('alert').textContent).toContain(
    'No room on the disk. Loomwell is still running its installed version.',
  )
  await press('Dismiss')
  tell({ ...quiet, error: 'No room on the disk.' })
  expect(shown()).toBe('')
  tell({ ...quiet, error: 'The file is damaged.' })
  expect(shown()).toContain('The file is damaged.')
})

it('lets only the main process put away a download that has to be made by hand', async () => {
  tell({ ...quiet, manualDownloadRequired: true })
  await press('Download latest Loomwell')
  await press('Dismiss')
  expect(asked).toEqual(['check', 'openManualDownload', 'dismissManualDownload'])
  expect(shown()).toContain('A one-time download is needed to update Loomwell')
})

it('says so when another check fails as well', async () => {
  tell(failedCheck)
  expect(shown()).toContain('We’ll retry automatically.')
  await press('Retry')
  expect(shown()).toContain('The check failed again.')
})

it('tells why a restart did not happen, and lets the person try again', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  install = async () => ({ success: false, error: 'Another copy is open.' })
  tell({ ...quiet, readyForRestart: true })
  await press('Restart to update')
  expect(shown()).toContain('Another copy is open.')
  install = async () => Promise.reject(new Error('The bridge is gone.'))
  await press('Restart to update')
  expect(shown()).toContain('Quit and reopen the app to finish updating.')
})

it('says that it restarts only once nothing speaks against it', async () => {
  let allow = () => {}
  install = () => new Promise((resolve) => (allow = () => resolve({ success: true })))
  tell({ ...quiet, readyForRestart: true })
  await press('Restart to update')
  expect(shown()).toContain('Restart Loomwell to finish')
  await act(async () => allow())
  expect(shown()).toContain('Restarting Loomwell…')
})
