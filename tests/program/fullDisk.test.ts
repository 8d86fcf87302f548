import { spawnSync } from 'node:child_process'
import { readFileSync, rmSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { createSampleDeployment } from '@loomwell/sample-deployment'
import { expect, it } from 'vitest'
import { signIn } from '../support/signIn'
import { createUser, invoke } from './runProgram'

it('keeps what people write on a full disk, and forgets whoever logs out there', async ({
  skip,
}) => {
  const user = await createUser()
  const home = dirname(user.dataDirectory)
  const disk = spawnSync('mount', ['-t', 'tmpfs', '-o', 'size=64m', 'tmpfs', home])
  const deployment = await createSampleDeployment()
  try {
    if (disk.status !== 0) skip('This machine lends nobody a small disk.')
    const first = await user.run(`--deployment=${deployment.origin}`)
    await signIn(first.page)
    const field = first.page.getByRole('textbox', { name: 'Ask Loomwell' })
    const saved = () => readFileSync(join(user.dataDirectory, 'drafts.json'), 'utf8')
    await field.fill('Is there')
    await expect.poll(saved).toContain('Is there')
    const filler = join(home, 'filler')
    spawnSync('dd', ['if=/dev/zero', `of=${filler}`, 'bs=4k'])
    await field.fill('Is there room?')
    await expect.poll(saved).toContain('Is there room?')
    await invoke(first.page, 'loomwell_auth_clear_refresh_token')
    expect(saved()).not.toContain('room')
    await first.kill()

    // Else the browser could not say how it can be reached.
    rmSync(filler)
    const second = await user.run()
    await second.page.getByLabel('Password').waitFor()
    await second.quit()
  } finally {
    if (disk.status === 0) spawnSync('umount', ['--lazy', home])
    await user.close()
    await deployment.close()
  }
})
