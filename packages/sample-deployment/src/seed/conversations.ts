/*
 * Holds sixteen conversations of the team as plain data, with the types that give them their
 * shape. A story belongs to one person and has one or more turns; a turn joins a question, the
 * steps of the work, the answer and, where needed, quotes and work handed to other agents. Nothing
 * is computed here: times are distances from the present, and dates stand as marks in double
 * braces inside the texts. Whoever reads the stories has to turn both into real moments.
 */
import type { Team } from './people.ts'

/** One step of an agent's work, in the words of the person who tells the story. */
export type Step = { think: string } | { search: string } | { read: string } | { edited: string }

/** A piece of work that the agent gave to another one. */
export interface Errand {
  /**
   * The name as people read it, such as "Market scout". It is free text, so the compiler does not
   * notice a misspelt agent.
   */
  agent: string
  /**
   * Written to be understood without the conversation. The person asks about "our price range",
   * while the task says "between 120 and 180 euro".
   */
  task: string
  /**
   * One thought for the whole errand, where a turn can have thoughts at several places among its
   * steps.
   */
  think: string
  /**
   * Names of tools in the order of their use. A name may repeat: the Market scout lists
   * "web_search" three times. The spellings differ, as in "web_search" and "searchDocuments", and
   * are kept as they are.
   */
  tools: string[]
  /**
   * What comes back to the agent that gave the task, in Markdown, so it may hold a table. The
   * turn's answer draws on it: the 45 euro for sending a lamp in stand in the scout's table and
   * again in the answer, so change both together.
   */
  result: string
}

/**
 * One question and all that follows from it until the next. The optional fields are left out, not
 * left empty, when a turn has none; `steps` is required and may be an empty list, as for the
 * questions to the photographer.
 */
export interface Turn {
  /**
   * The person's own words. They may hold date marks too, such as "{{+4 weekday}}" in the question
   * about the train.
   */
  ask: string
  /**
   * In the order in which they happened, each with one of the four keys. A document that the
   * answer quotes is also read here, as "company/Travel.md" is before the hotel price is quoted,
   * so that the answer does not cite something the agent never opened.
   */
  steps: Step[]
  /** [1] names the first quoted document. */
  answer: string
  /**
   * Pairs of a document's path and a passage from it. The numbers in the answer count from one, so
   * [1] belongs to the pair at index 0, and changing the order of the pairs means renumbering the
   * answer. The passage may be part of a sentence, and it keeps the document's Markdown, as
   * "_Alba_" does in the quote about names. When such a document changes its wording, its quote
   * here has to follow.
   */
  quotes?: [path: string, quote: string][]
  /**
   * How long the work took, for the whole turn and not for each step. The values run from 5 to 94;
   * the longest belongs to the turn that gives work to two other agents.
   */
  seconds: number
  /**
   * Things the person might say next, in their voice and not in the agent's. The launch story
   * offers three.
   */
  quickActions?: string[]
  /**
   * Work that was given away during this turn. Its results stay apart from `steps`, which list
   * what the agent did itself: in "What other lamps promise" it reads one document, and the two
   * errands bring the rest.
   */
  errands?: Errand[]
}

/**
 * One conversation with one person. Each story has a title of its own, which is worth keeping,
 * since nothing else in the type tells two stories of the same person apart by name.
 */
export interface Story {
  /**
   * A key of the team, so the compiler refuses a name that the team does not have.
   */
  who: keyof Team
  /**
   * A key of `projects` below, left out for a conversation that stands by itself. The type is a
   * plain string, so the compiler does not find a misspelt project: "Brand Refresh" would pass,
   * though the key is "Brand refresh".
   */
  project?: string
  /**
   * May hold a mark as well: "{{Q}}" stands in the title of the launch story, so the title in this
   * list is not yet the one that people read.
   */
  title: string
  /**
   * A distance from the present, so that the stories do not grow old. Fractions are allowed: 0.2
   * is twelve minutes ago, and 260 is ten days and twenty hours. The list does not follow this
   * number, as 28 comes after 75, so a reader that needs them by time has to sort.
   */
  hoursAgo: number
  /**
   * In the order in which they were asked; a later question may lean on an earlier answer. "Does
   * that include the spare plugs" makes sense only after the 4,000 plugs a week of the turn before
   * it.
   */
  turns: Turn[]
}

/**
 * From a project's name to its instructions. Null says that the project exists and has none, as
 * with Hiring, whereas a missing key would mean that there is no such project. The names are also
 * what a story writes into `project`, so rename them in both places.
 */
export const projects: Record<string, string | null> = {
  'Brand refresh':
    'Write as "How we write" says. Names and colours are decided by Maria; offer two variants at most.',
  Hiring: null,
  'Warehouse move': 'Dates follow the plan of the move. Ask before you change one.',
}

/**
 * Shared by the step that reads the plan and the quote taken from it, so the two cannot come to
 * name different documents.
 */
const PLAN = 'engineering/Launch/Launch plan.md'
/**
 * The document that the launch story edits; its answer tells the person about that change.
 */
const POINTS = 'engineering/Launch/Open points.md'

/**
 * The numbers in the answers are worked out and have to be kept in step by hand: 9 euro a lamp for
 * 150 lamps is the 1,350 euro that Tomás is told. Some distances also agree with the calendar in
 * calendar.ts. The launch answer uses 21, 9 and 12, where the calendar puts the launch, the answer
 * of the laboratory and the price list, and the train to Porto is at 4 in both. Move one and the
 * other has to move too.
 */
export const stories: Story[] = [
  {
    who: 'maria',
    title: '{{Q}} launch: what is still open?',
    hoursAgo: 0.2,
    turns: [
      {
        ask: 'What is still open before the {{Q}} launch, and who has it?',
        seconds: 18,
        steps: [
          {
            think:
              'The launch plan and the list of open points should settle this. I check both, and the notes of the supplier call, for dates that disagree.',
          },
          { search: '{{Q}} launch' },
          { read: PLAN },
          { read: 'engineering/Launch/Safety test.md' },
          { read: 'operations/Prices/Reseller prices.md' },
          { read: 'brand/Packaging/Packaging.md' },
          { edited: POINTS },
        ],
        answer: `Three things stand between you and the launch on **{{+21 long}}**. The first one decides the date. [1]

| Open point | Owner | Due |
| --- | --- | ---: |
| Safety certificate for the EU plug | Ines | {{+9}} |
| Prices for the two reseller tiers | Tomás | {{+12}} |
| Photos of the final packaging | Maria | {{+14}} |

I added them to the list of open points so that the team sees the same state.`,
        quotes: [[PLAN, 'The date holds only if the EU plug passes its safety test']],
        quickActions: [
          'What happens if the plug fails again?',
          'Remind Tomás about the price list',
          'Draft a short update for the team',
        ],
      },
    ],
  },
  {
    who: 'maria',
    title: 'Summary of the supplier call',
    hoursAgo: 26,
    turns: [
      {
        ask: 'Summarise the call with the mould maker in three sentences for Tomás.',
        seconds: 6,
        steps: [{ read: 'engineering/Notes/Supplier call.md' }],
        answer:
          'The new strain relief is milled, and twenty plugs are on their way to us and the laboratory. Rui can make 4,000 plugs a week as soon as we say yes, which covers the first delivery. The mould needs new ejector pins before the spring, about 900 euro. [1]',
        quotes: [
          [
            'engineering/Notes/Supplier call.md',
            'He can make 4,000 plugs a week from the day we say yes',
          ],
        ],
      },
      {
        ask: 'Does that include the spare plugs for support?',
        seconds: 9,
        steps: [
          { search: 'spare plugs support' },
          { read: 'operations/Support/Likely questions.md' },
        ],
        answer:
          'No. The 4,000 a week are for new lamps only, and no document sets plugs aside for support. The cable with plug is a spare part of its own, number 2-120. Ask Rui for 200 extra with the first delivery, or the first broken cable takes one from a lamp.',
      },
    ],
  },
  {
    who: 'maria',
    title: 'Rewrite onboarding mail',
    hoursAgo: 51,
    turns: [
      {
        ask: 'Rewrite this so that a new reseller reads it to the end: "We are delighted to welcome you to the Northlight partner programme. Our dedicated team will reach out shortly with further information regarding next steps."',
        seconds: 7,
        steps: [{ read: 'brand/Words/How we write.md' }],
        answer: `> Hello Clara,
>
> you are set up as a reseller. Your sample lamp leaves on Thursday; the price list is attached. Tomás calls you on Monday. If something is missing before that, his number is below.
>
> Maria

Four sentences, each with something to know or to do. I left out the programme: she has joined it, she need not be welcomed to it.`,
      },
    ],
  },
  {
    who: 'maria',
    title: 'Travel rules for the Porto trip',
    hoursAgo: 75,
    turns: [
      {
        ask: 'Can I take the train to Porto on {{+4 weekday}}, and what may the hotel cost?',
        seconds: 5,
        steps: [{ search: 'travel Porto hotel' }, { read: 'company/Travel.md' }],
        answer:
          'Yes, and you need not ask anybody: tickets below 150 euro are yours to book. A hotel in Porto may cost up to 95 euro a night. [1] Ask for the room to the courtyard.',
        quotes: [['company/Travel.md', 'Hotel, a night']],
      },
    ],
  },
  {
    who: 'maria',
    title: 'What other lamps promise',
    hoursAgo: 28,
    turns: [
      {
        ask: 'What do lamps in our price range promise about repair, and what do people ask us about it?',
        seconds: 94,
        steps: [
          {
            think:
              'Two questions that do not need each other. One agent looks at other makers, the other one at what our support wrote down.',
          },
          { read: 'engineering/Lamp 2/Repair.md' },
        ],
        errands: [
          {
            agent: 'Market scout',
            task: 'Find out what three other desk lamps between 120 and 180 euro promise about repair and spare parts.',
            think: 'Warranty pages say less than the manuals, so I read the manuals.',
            tools: ['web_search', 'web_search', 'web_search'],
            result: `| Lamp | Parts that you can buy | Light module |
| --- | --- | --- |
| Danish, 179 euro | shade, base | glued in |
| Dutch, 149 euro | none | glued in |
| Spanish, 125 euro | cable | sent in, 45 euro |

Nobody promises that you can change the light yourself. Two makers offer a discount on a new lamp instead.`,
          },
          {
            agent: 'Researcher',
            task: 'Collect what customers ask our support about broken parts, in their own words.',
            think: 'The list of likely questions has them, with dates.',
            tools: ['searchDocuments', 'readDocumentByPath'],
            result:
              'Most ask whether an old light module fits the new lamp. It does not: the old one was glued in. Nobody asked for the price of a part, which means that they do not expect one to exist.',
          },
        ],
        answer: `**Nobody else lets people change the light themselves.** Of three lamps between 120 and 180 euro, two have it glued in, and the third one has to be sent in for 45 euro. Ours takes a minute and costs 24 euro. [1]

People do not ask us for parts, because they do not expect that there are any. So say it on the box, not on page four of the leaflet.`,
        quotes: [['engineering/Lamp 2/Repair.md', 'It takes about a minute.']],
      },
    ],
  },
  {
    who: 'maria',
    title: 'Three numbers for the box',
    hoursAgo: 99,
    turns: [
      {
        ask: 'Which three numbers belong on the front of the box?',
        seconds: 11,
        steps: [{ read: 'engineering/Lamp 2/What changed.md' }],
        answer:
          '**2700 to 4000 K**, **1100 lm** and **9 W**. They answer what people ask in a shop: is it warm, is it bright, what does it use? The colour rendering of 95 is our best number, but most people do not know the scale; put it into the leaflet with one sentence.',
      },
    ],
  },
  {
    who: 'maria',
    title: 'Reply to the lamp that hums',
    hoursAgo: 147,
    turns: [
      {
        ask: 'A customer says his first lamp hums when dimmed. Is that a fault?',
        seconds: 8,
        steps: [{ search: 'hums dimmed' }, { read: 'engineering/Lamp 2/What changed.md' }],
        answer:
          'It is not broken, but he is right. The driver of the first lamp switches at 400 hertz, which some people hear. The second lamp does it at 32 kilohertz, which nobody does. Offer him an exchange at the launch; that is cheaper than a return now.',
      },
    ],
  },
  {
    who: 'maria',
    title: 'Questions for the photographer',
    hoursAgo: 190,
    turns: [
      {
        ask: 'What should I ask the photographer before I book him?',
        seconds: 6,
        steps: [],
        answer: `1. Can you show matt green without making it blue?
2. Do we get the raw files, and may resellers use the pictures for three years?
3. What does a second day cost, if the second print of the box comes late?

The third one is the likely one.`,
      },
    ],
  },
  {
    who: 'maria',
    project: 'Brand refresh',
    title: 'Name candidates, second round',
    hoursAgo: 30,
    turns: [
      {
        ask: 'Which of the four names is left if we drop everything that is taken or hard to spell?',
        seconds: 10,
        steps: [{ read: 'brand/Words/Name candidates.md' }],
        answer:
          '**Vinter** and **Alba**. Halo is taken twice, and Nora is a person to everybody who hears it. Nine of eleven people could spell Vinter, seven Alba. [1] If the register allows both, I would choose Vinter: the cold it suggests to people in the south is gone as soon as they see the light.',
        quotes: [
          [
            'brand/Words/Name candidates.md',
            'Seven could spell _Alba_ after hearing it once, nine _Vinter_.',
          ],
        ],
      },
    ],
  },
  {
    who: 'maria',
    project: 'Brand refresh',
    title: 'Colour contrast on packaging',
    hoursAgo: 170,
    turns: [
      {
        ask: 'May the second line on the box be pale green?',
        seconds: 5,
        steps: [{ read: 'brand/Packaging/Contrast.md' }],
        answer:
          'On the dark green, yes: 4.6 to 1, a little above the 4.5 that we ask for. On the light green, no. If the second print comes out lighter, make the line cream.',
      },
    ],
  },
  {
    who: 'maria',
    project: 'Brand refresh',
    title: 'A sentence below the logo',
    hoursAgo: 260,
    turns: [
      {
        ask: 'One sentence below our name, please.',
        seconds: 9,
        steps: [{ read: 'brand/Words/How we write.md' }],
        answer:
          '"A lamp you can repair." It says what no other lamp on the shelf says, and it is true.',
      },
    ],
  },
  {
    who: 'maria',
    project: 'Hiring',
    title: 'A task for the workshop',
    hoursAgo: 120,
    turns: [
      {
        ask: 'What could a mechanical engineer do with us for two hours that shows how they work?',
        seconds: 12,
        steps: [],
        answer:
          'Give them a lamp whose arm sinks, a key and no manual. Watch whether they ask what it should do, whether they keep the screws in order, and what they write down. The fault is a worn washer; finding it matters less than how they rule out the rest.',
      },
    ],
  },
  {
    who: 'maria',
    project: 'Warehouse move',
    title: 'What must not be in the second truck',
    hoursAgo: 215,
    turns: [
      {
        ask: 'Which things should not travel in the second truck?',
        seconds: 7,
        steps: [{ read: 'operations/Warehouse move/Plan.md' }],
        answer:
          'The packing list, the label printer and the box with spare cables. If the second truck is late, the first one can then unpack and send lamps.',
      },
    ],
  },
  {
    who: 'ines',
    title: 'How much margin does the plug have?',
    hoursAgo: 19,
    turns: [
      {
        ask: 'Two plugs slipped 0.9 and 1.1 mm. Is that enough margin for the laboratory?',
        seconds: 14,
        steps: [{ read: 'engineering/Launch/Safety test.md' }],
        answer:
          'Yes. The limit is 2 mm after 100 pulls, so both have about half of it left. Two plugs are few, though: pull the third one before you call it settled. [1]',
        quotes: [['engineering/Launch/Safety test.md', 'The limit is 2 mm after 100 pulls.']],
      },
    ],
  },
  {
    who: 'tomas',
    title: 'Partner price in a weak year',
    hoursAgo: 6,
    turns: [
      {
        ask: 'What does it cost us if a partner keeps the better price in a year with 150 lamps?',
        seconds: 10,
        steps: [{ read: 'operations/Prices/Reseller prices.md' }],
        answer:
          '9 euro a lamp, so 1,350 euro for that partner. Losing one partner costs about 14,000 euro of sales a year. Keep the price, once, and say so in the letter.',
      },
    ],
  },
  {
    who: 'jonas',
    title: 'Who can read the prices?',
    hoursAgo: 44,
    turns: [
      {
        ask: 'Who can read the reseller prices at the moment?',
        seconds: 6,
        steps: [{ read: 'operations/Prices/Reseller prices.md' }],
        answer:
          'Everybody in the Space Operations: Tomás, you and Maria. The document is confidential and has no rules of its own.',
      },
    ],
  },
]
