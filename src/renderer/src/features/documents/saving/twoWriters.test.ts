import { randomFrom } from '@shared/testing/randomFrom'
import { startDeployment } from '@shared/testing/startDeployment'
import { createTestClock } from '@shared/testing/testClock'
import { expect, it } from 'vitest'
import { createDocumentClient } from '@renderer/services/loomwell/knowledge/documentClient'
import { connectAsPage, signInTo } from '@renderer/services/session/testing/signIn'
import { createSaveSession } from './createSaveSession'
import { markdownText } from './documentFormat'

const PATH = 'engineering/Notes/Supplier call.md'

it.each([1, 2, 3, 4, 5, 6])(
  'two people in different lines lose no word and are asked nothing, whatever fails (%i)',
  async (seed) => {
    const random = randomFrom(seed)
    const deployment = await startDeployment()
    const clock = createTestClock()
    const [maria, other] = deployment.data.people
    if (!maria || !other) throw new Error('It takes two.')
    const { node } = deployment.data.knowledge.open(PATH, maria)
    const actor = { id: maria.id, label: maria.email }
    deployment.data.knowledge.commit(node, 'M:\n\nbetween\n\nO:\n', actor)

    const open = async (index: number, line: string) => {
      const { session: signIn } = signInTo(deployment, index)
      const client = createDocumentClient(connectAsPage(signIn))
      const session = createSaveSession(await client.readDocument(PATH), {
        client,
        clock,
        signal: signIn.signal,
        format: markdownText,
        onStored: () => undefined,
      })
      let text = session.text()
      const editor = { showText: (shown: string) => void (text = shown) }
      let detach = session.attach(editor)
      return {
        session,
        type(word: string) {
          text = text.replace(line, `${line} ${word}`)
          session.edit(() => text)
        },
        hearNews: async () => session.receive(await client.readDocument(PATH)),
        comeBack() {
          detach()
          text = session.text()
          detach = session.attach(editor)
        },
      }
    }
    const people = [await open(0, 'M:'), await open(deployment.data.people.indexOf(other), 'O:')]
    const faults = [
      { method: 'PUT', cut: 'answer' as const },
      { method: 'PUT', cut: 'request' as const },
      { method: 'PUT', answer: { status: 503 } },
      { method: 'PUT', delayMs: 10 },
      { method: 'GET', cut: 'request' as const },
    ]

    const words: string[] = []
    for (let turn = 0; turn < 60; turn += 1) {
      const person = people[turn % 2]
      const chance = random()
      if (chance < 0.5) {
        words.push(`w${turn}.`)
        person?.type(`w${turn}.`)
      } else if (chance < 0.65) await clock.advance(800)
      else if (chance < 0.75) await person?.session.save()
      else if (chance < 0.82) await person?.hearNews().catch(() => undefined)
      else if (chance < 0.88) person?.comeBack()
      else deployment.faults.add(faults[Math.floor(random() * faults.length)] ?? {})
      if (random() < 0.5) await new Promise((resolve) => setTimeout(resolve, 3))
    }
    deployment.faults.clear()
    for (const { session } of people) {
      // What was on its way before may still meet a fault.
      expect((await session.save()) || (await session.save())).toBe(true)
    }
    expect(words.filter((word) => !node.content.includes(word))).toEqual([])
  },
)
