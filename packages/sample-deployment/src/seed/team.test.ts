/*
 * Builds the whole sample deployment at three fixed times, near the turn of a year, late on a
 * February evening and early on a June morning, and checks what the texts refer to. Links must
 * lead to existing paths, no date placeholder may be left, and citations must match their marks.
 */
import { expect, test } from 'vitest'
import { createSampleDeployment } from '../index.ts'

/**
 * Stops at '|' or '#', so '[[a/b.md#Top|here]]' gives 'a/b.md'.
 */
const LINK = /\[\[([^\]|#]+)/g

test.each(['2026-01-01T09:00:00Z', '2027-02-27T23:30:00Z', '2028-06-14T05:00:00Z'])(
  'everything that the team wrote by %s leads somewhere',
  async (day) => {
    const now = Date.parse(day)
    // Time stands still, and nothing put off with `after` ever runs.
    const clock = { now: () => now, after: () => () => undefined }
    const { close, data } = await createSampleDeployment({ clock })
    const texts = [
      ...data.knowledge.nodes.map(({ content, path }) => ({ where: path, content })),
      ...data.people.flatMap((person) =>
        data.inbox.of(person).map(({ body, id }) => ({ where: id, content: body })),
      ),
    ]
    const paths = new Set(data.knowledge.nodes.map(({ path }) => path))
    const broken = texts.flatMap(({ content, where }) =>
      [...content.matchAll(LINK)].flatMap(([, target = '']) =>
        paths.has(target) ? [] : [`${where} -> ${target}`],
      ),
    )
    expect(broken).toEqual([])
    expect(texts.filter(({ content }) => content.includes('{{'))).toEqual([])

    const messages = data.chats.conversations.flatMap((conversation) => conversation.messages)
    const uncited = messages.filter(({ citations = [], content }) => {
      const cited = new Set(
        [...content.matchAll(/\[cite:([\w,]*)\]/g)].flatMap(([, ids = '']) => ids.split(',')),
      )
      // A start of 0 means that the quote wasn't found in its document.
      const known = citations.filter(({ locator }) => (locator?.line_start ?? 0) > 0)
      return known.length !== cited.size || !known.every((each) => cited.has(each.reference_id))
    })
    expect(uncited).toEqual([])
    await close()
  },
)
