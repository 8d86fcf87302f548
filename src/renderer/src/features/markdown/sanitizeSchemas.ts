import { defaultSchema, type Schema } from 'hast-util-sanitize'
import { LOOMWELL_IMAGE_PREFIX } from './dialect/links'

type Attributes = NonNullable<Schema['attributes']>

const defaults: Attributes = defaultSchema.attributes ?? {}
const protocols = defaultSchema.protocols ?? {}
const imageScheme = LOOMWELL_IMAGE_PREFIX.slice(0, -1)

const withMore = (added: Record<string, string[]>): Attributes =>
  Object.fromEntries(
    Object.entries(added).map(([tag, names]) => [tag, [...(defaults[tag] ?? []), ...names]]),
  )

const CELL = ['align', 'colSpan', 'rowSpan', 'style']

/** What an author's HTML may hold, in answers and documents alike. */
export const LOOMWELL_SANITIZE_SCHEMA: Schema = {
  ...defaultSchema,
  attributes: {
    ...defaults,
    ...withMore({
      div: ['style'],
      img: ['style', 'width', 'height'],
      ol: ['type'],
      span: ['style'],
      table: ['align', 'style'],
      td: CELL,
      th: CELL,
    }),
  },
  protocols: {
    ...protocols,
    src: [...(protocols['src'] ?? []), imageScheme],
    href: [...(protocols['href'] ?? []), imageScheme],
  },
}

/** The figures that an agent may write into an answer. */
export const CHAT_BLOCK_TAGS = [
  'statrow',
  'stat',
  'bars',
  'bar',
  'dumbbell',
  'row',
  'ratio',
  'datecard',
  'heading',
  'subline',
  'timeline',
  'at',
  'note',
  'donut',
  'slice',
]

export const LOOMWELL_CHAT_SANITIZE_SCHEMA: Schema = {
  ...LOOMWELL_SANITIZE_SCHEMA,
  tagNames: [...(LOOMWELL_SANITIZE_SCHEMA.tagNames ?? []), ...CHAT_BLOCK_TAGS],
  attributes: {
    ...LOOMWELL_SANITIZE_SCHEMA.attributes,
    stat: ['label', 'delta', 'trend'],
    bars: ['title', 'unit', 'max', 'series'],
    bar: ['value', 'values'],
    dumbbell: ['title', 'from', 'to', 'unit', 'max'],
    row: ['from', 'to'],
    ratio: ['value', 'max', 'note'],
    datecard: ['iso'],
    at: ['when', 'state'],
    note: ['who', 'when'],
    slice: ['value'],
  },
}
