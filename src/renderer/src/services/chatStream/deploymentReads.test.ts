import { expect, it } from 'vitest'
import { createChatStreamReads, getCompanyWideSearchCapabilities } from './deploymentReads'

const { signal } = new AbortController()
const answering = (answer: unknown) => ({ fetchLoomwellJson: () => Promise.resolve(answer) })

it.each([
  [{ companyWideSearch: { supported: true, eligible: true } }, true, true],
  [{ companyWideSearch: { supported: true, eligible: 'yes' } }, true, false],
  [{ companyWideSearch: [{ supported: true }] }, false, false],
  [[], false, false],
  [undefined, false, false],
])(
  'offers a search of the whole company only where %j says so',
  async (answer, supported, eligible) => {
    const capabilities = await getCompanyWideSearchCapabilities(answering(answer), signal)
    expect(capabilities).toEqual({ supported, eligible })
  },
)

it('takes nothing but a conversation for one', async () => {
  const reads = createChatStreamReads(answering({ detail: 'Maintenance' }))
  await expect(reads.conversation('C', signal)).rejects.toThrow('another record')
})
