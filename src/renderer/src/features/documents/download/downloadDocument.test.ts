/*
 * Checks the names under which documents are saved, and that the text of an HTML page is not
 * altered on the way.
 */
import { expect, it } from 'vitest'
import { documentFile } from './downloadDocument'

const file = (document: object, fallbackTitle?: string) =>
  documentFile({ id: '1', revision: '1', path: 'a/b', content: '', ...document }, fallbackTitle)

// A fallback title beats the title, except for YAML, which ignores it. `???` is one run and
// becomes a single `-`, while `.md` loses its ending, leaves nothing and becomes `document`. The
// 120 characters are counted before the ending is added.
it.each([
  [{ title: 'Q3 plan: draft/final' }, undefined, 'Q3 plan- draft-final.md'],
  [{ title: 'Notes.md' }, undefined, 'Notes.md'],
  [{ title: ' a   b ' }, undefined, 'a b.md'],
  [{ title: '', path: 'x/Report.html' }, undefined, 'Report.html'],
  [{ title: '???' }, undefined, '-.md'],
  [{ title: '.md' }, undefined, 'document.md'],
  [{ title: 'Plan' }, 'Roadmap.txt', 'Roadmap.md'],
  [{ title: 'Release 1.5' }, undefined, 'Release 1.5.md'],
  [{ title: 'Offer of Dr. Smith' }, undefined, 'Offer of Dr. Smith.md'],
  [{ title: 'x'.repeat(130) }, undefined, `${'x'.repeat(120)}.md`],
  [{ contentType: 'yaml', displayName: 'daily.wf.yaml' }, 'any', 'daily.wf.yaml'],
  [{ path: 'flows/a.wf.yaml' }, 'any', 'a.wf.yaml'],
])('saves %o (%s) as "%s"', (document, fallbackTitle, name) => {
  expect(file(document, fallbackTitle).filename).toBe(name)
})

it('leaves the text of a page as it is stored', () => {
  // Without a title or a telling path, only the beginning of the content makes this a page.
  const content = '<html><!-- loomwell:references:v1 -->'
  expect(file({ content })).toMatchObject({ extension: 'html', contents: content })
})
