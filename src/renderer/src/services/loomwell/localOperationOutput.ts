import { flag, having, nullable, text, type Checked } from '@shared/json/checks'
import { encodeSegment } from '@shared/loomwellProtocol'
import { admit } from './invalidAnswer'
import type { LoomwellTransport } from './transport'

const isOutput = having(
  {},
  {
    output: nullable(text),
    /** How older deployments name it. */
    content: nullable(text),
    truncated: nullable(flag),
    /** Where the computer that ran the command keeps the rest. */
    remainder_path: nullable(text),
  },
)
export type LocalOperationOutput = Checked<typeof isOutput>

/** What a command printed that an agent ran in a person's local folder. */
export async function readLocalOperationOutput(
  { fetchLoomwellJson }: Pick<LoomwellTransport, 'fetchLoomwellJson'>,
  operationId: string,
): Promise<LocalOperationOutput> {
  const path = `/local-bridge/operations/${encodeSegment(operationId)}/output`
  return admit(await fetchLoomwellJson(path), isOutput)
}
