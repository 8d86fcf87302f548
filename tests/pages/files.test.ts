/*
 * Works through the tree of files in a browser: moving, copying, trashing, naming and going back
 * and forth. Before each test the page is opened at the files with two folders unfolded, and small
 * helpers find rows by their path and act on them. What other people do meanwhile is played by
 * calling the deployment's knowledge directly, and the results are read from there as well as from
 * the page. Several tests also follow the focus, because the next key goes wherever it is.
 */
import type { Page } from 'playwright-core'
import { beforeEach, expect, it } from 'vitest'
import { freshWebSite } from './freshWebSite'

const site = freshWebSite()
let page: Page
// Relies on freshWebSite() having been called above: its own hook opens the site that is entered
// here.
beforeEach(async () => {
  page = await site.enter('/files')
  await open('engineering', 'engineering/Launch')
})

const row = (path: string) => page.locator(`[data-path="${path}"]`)
const button = (name: string) => page.getByRole('button', { name, exact: true })
const dialog = () => page.getByRole('dialog')
/**
 * Gives null when the focused element is something other than a row of the tree.
 */
const focusedPath = () => page.locator(':focus').getAttribute('data-path')
const knowledge = () => site.deployment.data.knowledge
const maria = () => site.deployment.data.people[0] ?? expect.unreachable()

async function open(...paths: string[]) {
  // One after the other, parents first: the row of a subfolder can be clicked once its folder is
  // open.
  for (const path of paths) await row(path).click()
}
async function choose(path: string, entry: string) {
  await row(path).click({ button: 'right' })
  await page.getByRole('menuitem', { name: entry }).click()
}

it('goes on with an open document when the folder around it is moved', async () => {
  await row('engineering/Launch/Launch plan.md').click()
  await page.getByRole('heading', { name: 'What has to be true' }).waitFor()
  await page.getByLabel('Classification, currently Internal').selectOption('Public')
  // The label holds the current value, so the control is no longer found as "currently Internal"
  // until the change is undone at the end.
  await page.getByText('Classification changed from Internal to Public.').waitFor()
  await choose('engineering/Launch', 'Move to…')
  await button('Expand Engineering').click()
  await dialog().getByRole('button', { name: 'Notes', exact: true }).click()
  await button('Move here').click()
  await page.getByText('Moved to "engineering/Notes/Launch"').waitFor()
  await open('engineering/Notes', 'engineering/Notes/Launch')
  const moved = row('engineering/Notes/Launch/Launch plan.md')
  // Nobody has clicked the row at the new path; the open document has to be recognised there by
  // itself.
  await expect.poll(() => moved.getAttribute('aria-current')).toBe('page')
  expect(await row('engineering/Launch').count()).toBe(0)
  await button('Undo').click()
  // Internal again: the classification is taken back although the folder around the document has
  // moved since it was changed.
  await page.getByLabel('Classification, currently Internal').waitFor()
})

it('leads back to the document whose link was followed, also after a reload', async () => {
  // Asks for path and mark in one selector, as the row alone would be there whether or not its
  // document is open.
  const shows = (name: string) =>
    page.locator(`[data-path="engineering/Launch/${name}.md"][aria-current="page"]`).waitFor()
  await row('engineering/Launch/Launch plan.md').click()
  await page.getByRole('heading', { name: 'What has to be true' }).waitFor()
  await page.locator('.document-body').getByText('Open points', { exact: true }).click()
  await shows('Open points')
  await page.goBack()
  await shows('Launch plan')
  await page.goForward()
  await shows('Open points')
  // The history now reads Launch plan, Open points, Safety test. Going back one step puts the
  // reload in its middle, so both directions have to work afterwards.
  await row('engineering/Launch/Safety test.md').click()
  await shows('Safety test')
  await page.goBack()
  await shows('Open points')
  await page.reload()
  await shows('Open points')
  await page.goBack()
  await shows('Launch plan')
  // The mark in the tree is not enough after a reload; the text of the document must be back as
  // well.
  await page.getByRole('heading', { name: 'What has to be true' }).waitFor()
  await page.goForward()
  await shows('Open points')
  await page.goForward()
  await shows('Safety test')
})

it('lets people read what the whole company may search, and nothing more', async () => {
  await button('Company Wide Search in Files').click()
  await open('people', 'people/Hiring', 'people/Hiring/Mechanical engineer.md')
  await page.getByText('Read-only', { exact: true }).waitFor()
  expect(await button('Edit').count()).toBe(0)
  await row('people/Hiring').click({ button: 'right' })
  expect(await page.getByRole('menu').count()).toBe(0)
  // The same button switches the view off again, and the Space that was visible through it leaves
  // the tree.
  await button('Company Wide Search in Files').click()
  await row('people').waitFor({ state: 'detached' })
})

it('copies what would leave its Space, once its content has a label', async () => {
  const path = 'engineering/Notes/Loose end.md'
  // Created without a classification, which is why "Copy here" stays disabled until a label is
  // chosen in the dialog.
  knowledge().create({ kind: 'document', path, content: '# Loose end' }, maria())
  await open('engineering/Notes')
  await choose(path, 'Move to…')
  await dialog()
    .getByRole('button', { name: /^Brand/ })
    .click()
  await dialog().getByText('so it will be copied instead — the original stays put.').waitFor()
  expect(await button('Copy here').isDisabled()).toBe(true)
  await dialog().getByRole('combobox').selectOption('Internal')
  await button('Copy here').click()
  await page.getByText('Copied to "brand/Loose end.md"').waitFor()
  expect(knowledge().find('brand/Loose end.md', maria())?.classification).toBe('internal')
  // The original is still in its place, so this was a copy and not a move.
  expect(await row(path).count()).toBe(1)
})

it('brings back what was thrown away, or says why it cannot', async () => {
  const path = 'engineering/Lamp 2'
  await choose(path, 'Trash')
  await button('Move to trash').click()
  await row(path).waitFor({ state: 'detached' })
  await button('Undo').click()
  await row(path).waitFor()

  await choose(path, 'Trash')
  await button('Move to trash').click()
  await row(path).waitFor({ state: 'detached' })
  // Takes the old path while the folder lies in the trash, so that recovering it there has become
  // impossible.
  knowledge().create({ kind: 'folder', path }, maria())
  await row(path).waitFor()
  await open('engineering/.trash')
  await row('engineering/.trash/Lamp 2').focus()
  await page.keyboard.press('Shift+F10')
  // Enter presses whatever has the focus, so the menu must first have put it on its entry.
  await expect.poll(() => page.locator(':focus').textContent()).toBe('Recover')
  await page.keyboard.press('Enter')
  await dialog().getByText(`Something already exists at "${path}".`).waitFor()
  expect(await button('Recover').isDisabled()).toBe(true)
  await button('Move to… instead').click()
  await dialog()
    .getByRole('button', { name: /^Brand.*unavailable$/ })
    .waitFor()
})

it('can be used without a pointer, and never loses the focus', async () => {
  await row('company').focus()
  // Unfolds the company, opens its menu and takes the first entry, which asks for the name of a
  // new folder.
  for (const key of ['ArrowRight', 'ContextMenu', 'Enter']) await page.keyboard.press(key)
  await page.getByLabel('Folder name').waitFor()
  await page.keyboard.type('Plans/2')
  await page.keyboard.press('Enter')
  await page.getByRole('alert').filter({ hasText: 'cannot hold a slash' }).waitFor()
  // No click in between: the refused name must still have the focus for Control+a to select it.
  await page.keyboard.press('Control+a')
  await page.keyboard.type('Plans')
  await page.keyboard.press('Enter')
  await row('company/Plans').waitFor()
  await expect.poll(focusedPath).toBe('company')

  // ArrowRight leads from the company down to Plans. In the menu, ArrowUp goes from the first
  // entry round to the last, the one for the trash.
  for (const key of ['ArrowRight', 'Shift+F10', 'ArrowUp', 'Enter']) await page.keyboard.press(key)
  await button('Move to trash').focus()
  await page.keyboard.press('Enter')
  await row('company/Plans').waitFor({ state: 'detached' })
  // The row that had the focus is gone, so it moves up to the parent.
  await expect.poll(focusedPath).toBe('company')

  site.deployment.faults.add({
    method: 'POST',
    path: '/v1/knowledge/folders',
    answer: { status: 500 },
  })
  await button('Create Space').press('Enter')
  await page.keyboard.type('Fairs')
  await page.keyboard.press('Enter')
  await dialog().getByRole('alert').waitFor()
  // After the failure the field has the focus again, ready for another try.
  await dialog().locator('input:focus').waitFor()
})

it('leaves people alone who name something in the tree, whatever happens around them', async () => {
  const space = knowledge().spaces.find(({ code }) => code === 'brand') ?? expect.unreachable()
  // Sixty folders, from 1950 to 2009, give the wheel a long way to scroll while the name is being
  // typed.
  for (let year = 1950; year < 2010; year += 1) {
    knowledge().create({ kind: 'folder', path: `brand/Fair ${year}` }, maria())
  }
  await open('brand')
  await row('brand').hover()
  await button('Brand, Private Space menu').click()
  await page.getByRole('menuitem', { name: 'Rename' }).click()
  const name = page.getByRole('textbox', { name: 'Folder name' })
  await name.fill('Brand desk')
  await name.click({ button: 'right' })
  expect(await page.getByRole('menu').count()).toBe(0)
  // Somebody else renames the Space at the same moment. The title of the row follows, but the
  // field must keep "Brand desk".
  space.name = 'Marketing'
  knowledge().announceSpace(space, 'changed')
  await expect.poll(() => row('brand').getAttribute('title')).toBe('Marketing')
  await page.mouse.wheel(0, 5000)
  await row('brand/Fair 2009').waitFor()
  await page.keyboard.press('End')
  // Typed after scrolling and without a click: the stored name "Brand desks" shows that field,
  // text and focus have outlasted it all.
  await page.keyboard.type('s')
  await page.keyboard.press('Enter')
  await expect.poll(() => space.name).toBe('Brand desks')
  await expect.poll(focusedPath).toBe('brand')

  await choose('brand', 'New folder…')
  await name.click({ button: 'right' })
  expect(await dialog().count()).toBe(0)
  await name.fill('Banners')
  // With the answer held back, the focus can move to another button before the folder exists. Its
  // arrival must not pull the focus away again.
  const answer = site.deployment.faults.hold({ method: 'POST', path: '/v1/knowledge/paths/folder' })
  await page.keyboard.press('Enter')
  await button('Create Space').focus()
  answer()
  await page.getByText('Created "brand/Banners"').waitFor()
  expect(await button('Create Space').evaluate((element) => element.matches(':focus'))).toBe(true)
})
