import { ExactText } from '@renderer/kit/controls/ExactText'
import { isRecord, textOf, type JsonRecord } from '@shared/json/records'
import '../exactReview/exactReview.css'
import { ExactRecord } from '../exactReview/ExactValue'
import type { ReadProposal } from './proposalWording'

interface Call {
  tool: string
  /** What the tool is given; undefined when the deployment doesn't say. */
  given?: JsonRecord
}

/** Stands for an action of which the deployment has only a sentence. */
const NAMELESS = /^controlled_?action$/i

/** The tool that an action calls, as exactly as the deployment names it. */
export function readOutsideCall({ operation, preview, intent }: ReadProposal): Call | null {
  const manifest = isRecord(preview.manifest) ? preview.manifest : preview
  const given = [manifest.arguments, preview.arguments, intent.arguments].find(isRecord)
  const { mcp_server, mcp_tool } = manifest
  const tool = textOf(mcp_tool)
    ? [textOf(mcp_server), mcp_tool].filter(Boolean).join(' ')
    : operation
  return NAMELESS.test(tool) && !given ? null : { tool, given }
}

/** What an action calls that has no form of its own. */
export const OutsideCall = ({ call: { tool, given } }: { call: Call }) => (
  <section className="exact-review outside-call" aria-label="Exact tool call" tabIndex={0}>
    <header>
      <b>
        <ExactText isName text={tool} />
      </b>
    </header>
    {given && Object.keys(given).length > 0 ? (
      <ExactRecord record={given} />
    ) : (
      <p>
        {given
          ? 'The tool is called without arguments.'
          : 'The deployment did not send what the tool is given.'}
      </p>
    )}
  </section>
)
