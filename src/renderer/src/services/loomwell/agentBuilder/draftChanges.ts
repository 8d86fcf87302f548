/*
 * Checks one changed field of a draft together with its values before and after. `safeChange`
 * looks at `field` and picks the matching check, which `change` has built from the check of that
 * field's value. Policies are chosen the same way by their `mode`, so a pinned model needs a
 * provider and a model, while an inherited one may only have null there.
 */
import { isUuid } from '@shared/ids/uuid'
import {
  byMember,
  filledText,
  flag,
  having,
  isNull,
  listOf,
  nullable,
  oneOf,
  textOfLength,
  wholeNumber,
  type Check,
  type Checked,
} from '@shared/json/checks'

/** Which model an agent uses. */
const safePolicy = byMember('mode', {
  inherit_default: having(
    { mode: oneOf(['inherit_default']) },
    { provider: isNull, model: isNull },
  ),
  pinned: having({ mode: oneOf(['pinned']), provider: filledText, model: filledText }),
})

/** How hard it thinks. */
const safeThinking = byMember('mode', {
  inherit: having({ mode: oneOf(['inherit']) }, { level: isNull }),
  pinned: having({ mode: oneOf(['pinned']), level: filledText }),
})

/** What it may use. */
const safeCapabilities = having(
  {},
  {
    loomwell: oneOf(['off', 'read_only', 'read_write']),
    history: flag,
    web_search: flag,
    external_image_search: flag,
    google: flag,
    microsoft: flag,
    pdf: flag,
    notifications: flag,
    schedules: flag,
    analysis: flag,
    max_web_searches: wholeNumber(1, 20),
  },
)

/**
 * Either side may be null, but otherwise both must pass the same check. The const type parameter
 * keeps the field's literal name, which ties each name to its value type.
 */
const change = <const Field extends string, Value>(field: Field, value: Check<Value>) =>
  having({ field: oneOf([field]), before: nullable(value), after: nullable(value) })

/**
 * Starts at 0 so that a text may be emptied.
 */
const wording = textOfLength(0, 16_000)

/** One changed field of an agent's draft. */
export const safeChange = byMember('field', {
  name: change('name', wording),
  description: change('description', wording),
  instructions: change('instructions', wording),
  model_policy: change('model_policy', safePolicy),
  thinking_policy: change('thinking_policy', safeThinking),
  capabilities: change('capabilities', safeCapabilities),
  mcp_connector_ids: change('mcp_connector_ids', listOf(isUuid, 100)),
})
/**
 * A union over the fields: testing `field` narrows `before` and `after`.
 */
export type DraftChange = Checked<typeof safeChange>
