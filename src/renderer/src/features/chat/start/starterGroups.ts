/** Every starter ends with it: an agent that misses something asks once, and then works. */
const ASK_FIRST = 'If you need more, ask me one or two key questions at once.'

/**
 * StarterPrompts picks the icon of a group by this id, and opens the first group at once if it is
 * 'get-started'.
 */
export type StarterGroupId = 'get-started' | 'find' | 'write' | 'analyze' | 'automate'

interface StarterPrompt {
  /**
   * Shown on the button, and its key in the list, so it has to be unique within a group.
   */
  label: string
  /**
   * The whole text for the field. Square brackets such as [topic] are left for people to fill in;
   * nothing here replaces them.
   */
  prompt: string
}

export interface StarterGroup {
  id: StarterGroupId
  label: string
  prompts: readonly StarterPrompt[]
}

/**
 * Turns a record of labels and requests into a group. The prompts keep the order in which they are
 * written, as long as no label is a whole number, which JavaScript would move to the front. Each
 * request needs its own full stop, because the closing sentence follows after a space: 'Reply to
 * an e-mail' becomes 'Draft a short, friendly reply to this e-mail: [e-mail]. If you need more,
 * ask me one or two key questions at once.'
 */
const group = (
  id: StarterGroupId,
  label: string,
  requests: Readonly<Record<string, string>>,
): StarterGroup => ({
  id,
  label,
  prompts: Object.entries(requests).map(([name, request]) => ({
    label: name,
    prompt: `${request} ${ASK_FIRST}`,
  })),
})

/**
 * Made once when the module loads, like the groups below, so every call hands out the same objects
 * and they can be compared by identity.
 */
const GET_STARTED = group('get-started', 'Get started', {
  'Take a five-minute tour':
    'Show me in five minutes what you can do for me here, with one small example from our own documents for each thing.',
  'Organize my personal space':
    'Propose a simple folder structure for my personal space "~/", and create it once I agree.',
  'Summarize my first document':
    'Summarize the document that I attach in five points, and say what I have to do about it.',
  'Connect e-mail and calendar':
    'Help me connect my e-mail and my calendar, and tell me what you can do with each of them.',
  'Get a briefing every weekday morning':
    'Set up a briefing for every weekday morning with my meetings, open tasks and new documents. Confirm the time and my time zone before you schedule it.',
  'Turn a repeated task into a workflow':
    'I often do this task: [task]. Turn it into a workflow that I can start whenever I need it.',
})

/**
 * The order here is the order of the buttons. Other users get this very array, new ones a copy
 * with GET_STARTED in front.
 */
const EVERYDAY: readonly StarterGroup[] = [
  group('find', 'Find', {
    'Find the latest version of a document':
      'Find the latest version of our document about [topic], and tell me who changed it last and what is new.',
    'Look up the details of a deal':
      'Collect what we know about our deal with [company]: terms, contacts, dates and open points.',
    'Answer a question from our documents':
      'Answer this from the documents in our spaces, and cite your sources: [question].',
    'Compare two documents':
      'Compare [first document] with [second document], and list what differs and what that means for us.',
    'Explain the images of a PDF':
      'Go through the images and diagrams in [PDF], and explain what each of them shows.',
  }),
  group('write', 'Write', {
    'Draft a document from our sources':
      'Draft a document about [topic] from what is in our spaces, and cite the sources.',
    'Build a timeline':
      'Build a timeline of [project or topic] from our documents, with dates, decisions and who made them.',
    'Turn rough notes into a clean document':
      'Turn these rough notes into a clean document with headings and short paragraphs: [notes].',
    'Reply to an e-mail': 'Draft a short, friendly reply to this e-mail: [e-mail].',
    'Write meeting notes from a recording':
      'Write meeting notes from the recording of [meeting]: decisions, tasks with owners, and open questions.',
  }),
  group('analyze', 'Analyze', {
    'Clean up and summarize a spreadsheet':
      'Clean up the spreadsheet that I attach, tell me what you changed, and summarize what it shows.',
    'Reconcile data across files':
      'Reconcile the data in [files], and list everything that is missing or does not match.',
    'Analyze a competitor':
      'Analyze our competitor [company]: products, prices, strengths and weaknesses, each with its source.',
    'Run a calculation on my data':
      'Calculate [result] from the data that I attach, and show me the steps.',
  }),
  group('automate', 'Automate', {
    'Build a workflow':
      'Build a workflow. It starts when [trigger], does [steps], and gives me [output].',
    'Keep a personal dashboard':
      'Create a personal dashboard as a live HTML document in "~/", and update it every weekday morning. Confirm the time and my time zone before you schedule it.',
    'Get a weekly digest':
      'Send me a digest every week of what is new in [space]: documents, decisions and open questions.',
    'Get a weekly market report':
      'Write a report about [market] every week, and save each as a dated document in "~/Reports". Confirm the time and my time zone before you schedule it.',
  }),
]

/**
 * Seven days, 604,800,000 ms.
 */
const NEW_FOR_MS = 7 * 24 * 60 * 60 * 1000

/**
 * The limit itself is outside: an account of six days and 23 hours is 601,200,000 ms old and new,
 * one of exactly seven days is not. A date ahead of now gives a negative age and counts as new. A
 * missing or unreadable date parses to NaN, for which no comparison holds, so it does not.
 */
const isNewUser = (createdAt: string | null | undefined, nowMs: number): boolean =>
  nowMs - Date.parse(createdAt ?? '') < NEW_FOR_MS

/** What somebody may want to begin with; people who are new here are shown around first. */
export const starterPromptGroups = (
  createdAt: string | null | undefined,
  nowMs: number,
): readonly StarterGroup[] => (isNewUser(createdAt, nowMs) ? [GET_STARTED, ...EVERYDAY] : EVERYDAY)
