import { createSampleDeployment, type SampleDeployment } from '@loomwell/sample-deployment'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { signIn } from '../support/signIn'
import { createUser, type UserOfProgram } from './runProgram'

const INVITES = '/v1/admin/invites'

let northlight: SampleDeployment
let harbour: SampleDeployment
let user: UserOfProgram
beforeAll(async () => {
  ;[northlight, harbour, user] = await Promise.all([
    createSampleDeployment(),
    createSampleDeployment({ name: 'Harbour' }),
    createUser(),
  ])
})
afterAll(async () => {
  await user.close()
  await Promise.all([northlight.close(), harbour.close()])
})

it('invites nobody elsewhere when the administrator switches in the middle, and keeps the others', async () => {
  const { page } = await user.run(`--deployment=${harbour.origin}`)
  const switchTo = async (name: string) => {
    await page.getByRole('button', { name: 'Switch deployment' }).click()
    await page.getByRole('menuitem', { name }).click()
  }
  const openInvitations = async () => {
    await page.getByRole('button', { name: /^Account menu/ }).click()
    await page.getByRole('menuitem', { name: 'Admin' }).click()
    await page.getByRole('tab', { name: 'Invitations' }).click()
  }
  const addresses = page.getByLabel('Invite email addresses')
  await signIn(page, 'admin@northlight.example')
  await switchTo('Add Deployment')
  await page.getByLabel('Loomwell URL').fill(northlight.origin)
  await page.keyboard.press('Enter')
  await signIn(page, 'admin@northlight.example')

  const people = Array.from({ length: 20 }, (_, index) => `person-${index}@guests.example`)
  await openInvitations()
  await addresses.fill(people.join('\n'))
  northlight.faults.add({ method: 'POST', path: INVITES, times: 3 })
  const release = northlight.faults.hold({ method: 'POST', path: INVITES })
  await page.getByRole('button', { name: 'Send invites' }).click()
  await expect.poll(() => northlight.traffic.to('POST', INVITES).length).toBe(4)
  await switchTo('Harbour')
  await page.getByRole('textbox', { name: 'Ask Loomwell' }).waitFor()
  release()

  await switchTo('Northlight')
  await page.getByRole('textbox', { name: 'Ask Loomwell' }).waitFor()
  await openInvitations()
  await expect.poll(() => addresses.inputValue()).toBe(people.slice(3).join(', '))
  await page.getByRole('button', { name: 'Send invites' }).click()
  await page.getByText('17 invites sent.').waitFor()
  expect(northlight.data.invites.map(({ invited_email }) => invited_email)).toEqual(people)
  expect(harbour.traffic.to('POST', INVITES)).toEqual([])
})
