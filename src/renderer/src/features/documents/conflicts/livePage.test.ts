/*
 * Takes one conflicting field from a failed save to a stored resolution, against a test
 * deployment. A second person commits while a save session is open, so the session's own save
 * meets newer text. The choice is then assembled and given to the session in the way the
 * structural panel does it.
 */
import { assembleStructuralResolution, parseStructuralConflicts } from '@loomwell/app-html'
import { startDeployment } from '@shared/testing/startDeployment'
import { createTestClock } from '@shared/testing/testClock'
import { expect, it } from 'vitest'
import { createDocumentClient } from '@renderer/services/loomwell/knowledge/documentClient'
import { connectAsPage, signInTo } from '@renderer/services/session/testing/signIn'
import { createSaveSession } from '../saving/createSaveSession'
import { plainText } from '../saving/documentFormat'

const PATH = 'company/Launch board.html'

/**
 * Mixes line endings, an entity, differently closed tags and `$&`, which String.replace would
 * expand in a replacement string. Parsing the page and writing it out anew would show in the final
 * comparison.
 */
const page = (price: string, done = '') =>
  `<!doctype html>\r\n<p>Prices &amp; <b>more</b>\n<main data-sync-root>\n` +
  `  <input data-id="price" value="${price}">\n  <input type="checkbox" data-id="done"${done} />\n` +
  `</main>\n<script>if (1<2) log("$&")</script>\n\n`

it('stores the chosen value of a field that two people changed, and all else byte for byte', async () => {
  const deployment = await startDeployment()
  const [maria, ines] = deployment.data.people
  if (!maria || !ines) throw new Error('It takes two.')
  const { node } = deployment.data.knowledge.open(PATH, maria)
  const inesWrites = (content: string) =>
    deployment.data.knowledge.commit(node, content, { id: ines.id, label: ines.email })
  // This is the text that the session starts from.
  inesWrites(page('99'))

  const { session: signIn } = signInTo(deployment)
  const client = createDocumentClient(connectAsPage(signIn))
  const session = createSaveSession(await client.readDocument(PATH), {
    client,
    clock: createTestClock(),
    signal: signIn.signal,
    format: plainText,
    onStored: () => undefined,
  })
  // From 99 one side goes to 97 and the other to 98, so the price conflicts. The checkbox changes
  // on one side only and merges without a question.
  inesWrites(page('97'))
  session.edit(page('98', ' checked'))
  expect(await session.save()).toBe(false)

  const { resolve } = session.store.getState()
  const merged = resolve?.mergedContent ?? ''
  const [conflict] = parseStructuralConflicts(merged)
  expect(conflict).toMatchObject({
    elementId: 'price',
    candidates: [{ attr: 'value', mine: '98', theirs: '97' }],
  })
  const picks = { [conflict?.conflictId ?? '']: { value: 'theirs' as const } }
  await session.resolveConflict(assembleStructuralResolution(merged, picks))
  expect(session.store.getState()).toMatchObject({ resolve: null, isDirty: false, conflicts: [] })
  // Their price and the session's own checkbox, with every other byte as it was.
  expect(node.content).toBe(page('97', ' checked'))
})
