/*
 * Walks through a list one item at a time while changing it between pages, then compares the ids
 * seen with those unread at the start.
 */
import { expect, test } from 'vitest'
import { createSampleDeployment } from '../index.ts'
import { caller, colleague } from '../testing/caller.ts'

interface Page {
  items: { id: string; body: string }[]
  next_cursor: string | null
}

test('a list holds everything once, whatever happens to it between two pages', async () => {
  const deployment = await createSampleDeployment()
  const { inbox } = deployment.data
  const maria = colleague(deployment, 'maria')
  const send = caller(deployment, 'maria')
  const unread = inbox.of(maria).filter(({ read_at }) => read_at === null)
  expect(unread.length).toBeGreaterThan(2)

  const seen: string[] = []
  let cursor = ''
  do {
    const path = `/notifications?status=unread&limit=1${cursor && `&cursor=${cursor}`}`
    const { body } = await send<Page>('GET', path)
    seen.push(...body.items.map(({ id }) => id))
    // Reading the item takes it out of the unread list, so the next page cannot find the cursor's
    // item and must go on from its place instead.
    for (const { id } of body.items) await send('POST', `/notifications/${id}/read`)
    inbox.send(maria, colleague(deployment, 'ines'), { body: 'One more thing.' })
    cursor = body.next_cursor ?? ''
  } while (cursor)
  expect(seen).toEqual(unread.map(({ id }) => id))

  // The decoded text does not have the form of an id and a place, so writing it back gives another
  // text and it is refused.
  expect((await send('GET', '/notifications?status=all&limit=1&cursor=made-up')).status).toBe(422)
  await deployment.close()
})
