/*
 * These tests pin which addresses count as Google files and how links to them are lifted out of an
 * answer. `googleWorkspaceTarget` is checked on single addresses, then `googleWorkspaceAnswer` on
 * whole texts, for both the text that remains and the links it found.
 */
import { expect, test } from 'vitest'
import { googleWorkspaceAnswer, googleWorkspaceTarget } from './googleLinks'

const SHEET = 'https://docs.google.com/spreadsheets/d/a1/edit#gid=0'
const DOC = 'https://docs.google.com/document/d/b2'
const DRIVE = 'https://drive.google.com/file/d/c3/view?usp=sharing'

test.each([
  [SHEET, { kind: 'spreadsheet', id: 'a1' }],
  [`${DOC}/preview/`, { kind: 'document', id: 'b2' }],
  [DRIVE, { kind: 'file', id: 'c3' }],
  ['https://drive.google.com/open?usp=x&id=d4&a=b', { kind: 'file', id: 'd4' }],
  ['https://drive.google.com/open?a=b#&id=d4', undefined],
  ['https://docs.google.com/presentation/d/a1', undefined],
  ['https://drive.google.com/drive/folders/a1', undefined],
  ['http://docs.google.com/document/d/b2', undefined],
  ['https://docs.google.com.example.org/document/d/b2', undefined],
  [`${DOC}/edit and more`, undefined],
])('%s leads to %j', (href, target) => expect(googleWorkspaceTarget(href)).toEqual(target))

// An undefined text means that the answer must come back unchanged, through the default `text =
// answer`. Links inside a sentence or a code block stay where they are. In the case with "more"
// after the backticks, that line doesn't close the block, so the address below it is still code.
test.each([
  [`Done.\n${SHEET}`, 'Done.', [['a1', undefined]]],
  [`Done.\n[ Budget ](<${SHEET}>)\nBye`, 'Done.\nBye', [['a1', 'Budget']]],
  [`Done.\n\n**Google Sheet link:**\n\n${SHEET}`, 'Done.\n', [['a1', undefined]]],
  [`**google doc link**: [Letter](${DRIVE})`, '', [['c3', 'Letter']]],
  [`Google Doc link: ${SHEET}`, undefined, []],
  [`See ${SHEET} for more`, undefined, []],
  [`\`\`\`\n${SHEET}\n\`\`\`\n    ${DOC}`, undefined, []],
  [`\`\`\`\n\`\`\` more\n${SHEET}\n\`\`\`\``, undefined, []],
  [`${DRIVE}\n[Plan](https://docs.google.com/document/d/c3)`, '', [['c3', 'Plan']]],
])('takes the links out of %j', (answer, text = answer, links) => {
  const read = googleWorkspaceAnswer(answer)
  expect(read.text).toBe(text)
  expect(read.links.map(({ id, title }) => [id, title])).toEqual(links)
})

test('a link with a kind of its own replaces one to the same file at Google Drive', () => {
  // The two addresses share the id `x`, so one link is left, with the kind of the second and the
  // title of the first.
  const { links } = googleWorkspaceAnswer(
    '[Plan](https://drive.google.com/file/d/x)\nhttps://docs.google.com/document/d/x',
  )
  expect(links).toMatchObject([{ kind: 'document', title: 'Plan' }])
})
