import { expect, it } from 'vitest'
import { buildUpdatedContent, extractSyncRoot } from './index.ts'

const BEFORE = '<!doctype html>\n<title>Board</title>\r\n<script>if (a<b) go("</div>")</script>\n'
const AFTER = '\n<footer data-sync-root>$&</footer></div>'

it.each([
  '<div data-sync-root><div>a</div><divider></divider></div>',
  '<DIV class="x"\n data-sync-root="board"><Div>a</div>\t</DIV ></DIV></div>',
  '<a title="no data-sync-root"></a>',
])('replaces %j, and not a byte around it', (root) => {
  const page = BEFORE + root + AFTER
  expect(extractSyncRoot(page)).toBe(root)
  expect(buildUpdatedContent(page, '<div>$& $1</div>')).toBe(`${BEFORE}<div>$& $1</div>${AFTER}`)
})

it.each([
  '<p>data-sync-root</p>',
  '<div data-sync-roots></div>',
  '<div data-sync-root><div></div>',
  '<div data-sync-root></DIV>',
  '<input data-sync-root />',
  '<app-board data-sync-root></app-board>',
])('replaces nothing in %j', (page) => {
  expect(extractSyncRoot(page)).toBeUndefined()
  expect(buildUpdatedContent(page, 'new')).toBeUndefined()
})
