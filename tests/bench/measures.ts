import { measureCalendar } from './calendar'
import { measureLiveTurn, measureTranscript } from './chatModel'
import { measureChatPage } from './chatPage'
import { measureEditor } from './editor'
import { measureFileTree } from './fileTree'
import { measureFramedDocument } from './framedDocument'
import { measureBridge } from './host'
import { measureInstalled } from './installed'
import type { Spread } from './median'
import { measureOpenDeck } from './openDeck'
import { measureOpenDocument } from './openDocument'
import { measurePalette } from './palette'
import { measureScripts } from './scripts'
import { measureStart } from './start'
import { measureStreamedWords } from './streamedWords'
import { measureUpload } from './upload'
import { measureWorkflowCanvas } from './workflowCanvas'
import { measureWorkflowRun } from './workflowRun'
import { measureWorkspace } from './workspace'

/** A result with its unit, and the limit that it has to keep. */
export interface Measure {
  name: string
  result: number
  /** Where the middle half of the rounds lies, for what differs much from one to the next. */
  spread?: Spread
  unit: string
  atMost?: number
  atLeast?: number
}

/** What must stay quick and small. Measures that need the same preparation stand together. */
export const MEASURES: Record<string, () => Promise<Measure[]>> = {
  // First, while the memory of this process is still small.
  async upload() {
    const { addedMegabytes, shareOfBareSpeed } = await measureUpload()
    const share = shareOfBareSpeed * 100
    return [
      { name: 'Memory for an upload of 300 MB', result: addedMegabytes, unit: 'MB', atMost: 64 },
      { name: 'Its speed, against a bare PUT', result: share, unit: '%', atLeast: 80 },
    ]
  },

  async start() {
    const { signInScreen, workspace } = await measureStart()
    return [
      {
        name: 'Sign-in screen, against an empty window',
        ...signInScreen,
        unit: '×',
        atMost: 1.45,
      },
      { name: 'Workspace, against an empty window', ...workspace, unit: '×', atMost: 1.65 },
    ]
  },

  async installed() {
    const { start, packageMegabytes } = await measureInstalled()
    return [
      { name: 'Installed program, against npm start', result: start, unit: '×', atMost: 1 },
      { name: 'Its package', result: packageMegabytes, unit: 'MB', atMost: 40 },
    ]
  },

  async scripts() {
    const { signInScreen, workspace } = await measureScripts()
    return [
      { name: 'JavaScript of the sign-in screen', result: signInScreen, unit: 'KB', atMost: 175 },
      { name: 'JavaScript of the workspace', result: workspace, unit: 'KB', atMost: 350 },
    ]
  },

  async bridge() {
    const { roundTrip, keptMegabytes } = await measureBridge()
    return [
      { name: 'Round trip over the bridge', result: roundTrip, unit: 'ms', atMost: 1 },
      {
        name: 'Left behind by 50 MB that crossed it',
        result: keptMegabytes,
        unit: 'MB',
        atMost: 5,
      },
    ]
  },

  async workspace() {
    const { switching, addedByBridge } = await measureWorkspace()
    return [
      { name: 'Command, against its bare request', result: addedByBridge, unit: 'ms', atMost: 2 },
      { name: 'Switch between deployments', result: switching, unit: 'ms', atMost: 100 },
    ]
  },

  async palette() {
    const { percentile95 } = await measurePalette()
    return [
      { name: 'Key in the palette, 10,000 files', result: percentile95, unit: 'ms', atMost: 16 },
    ]
  },

  async chat() {
    const transcript = measureTranscript()
    const { atTheBeginning, atTheEnd } = measureLiveTurn()
    return [
      { name: 'Transcript of 1,000 messages', result: transcript, unit: 'ms', atMost: 50 },
      { name: 'Streamed word, first of 200 KB', result: atTheBeginning, unit: 'ms', atMost: 1 },
      { name: 'Streamed word, last of 200 KB', result: atTheEnd, unit: 'ms', atMost: 1 },
    ]
  },

  async chatPage() {
    const { opening, longestFrame, key } = await measureChatPage()
    return [
      { name: 'Opening a chat of 1,000 messages', result: opening, unit: 'ms', atMost: 300 },
      { name: 'Longest frame while scrolling it', result: longestFrame, unit: 'ms', atMost: 32 },
      { name: 'Key in its field during an answer', result: key, unit: 'ms', atMost: 16 },
    ]
  },

  async fileTree() {
    const { screen, closing } = await measureFileTree()
    return [
      { name: 'Next screen of a tree of 5,000 files', result: screen, unit: 'ms', atMost: 16 },
      { name: 'Closing the folder that holds them', result: closing, unit: 'ms', atMost: 16 },
    ]
  },

  async calendar() {
    const { opening, turning, returning } = await measureCalendar()
    return [
      { name: 'Week of 41 events, once answered', result: opening, unit: 'ms', atMost: 100 },
      { name: 'Turning to the next one', result: turning, unit: 'ms', atMost: 16 },
      { name: 'Coming back to it', result: returning, unit: 'ms', atMost: 100 },
    ]
  },

  async workflow() {
    const { opening, longestFrame } = await measureWorkflowCanvas()
    return [
      { name: 'Opening a workflow of 100 steps', result: opening, unit: 'ms', atMost: 150 },
      { name: 'Longest frame while moving it', result: longestFrame, unit: 'ms', atMost: 32 },
    ]
  },

  async workflowRun() {
    const { opening, longestFrame } = await measureWorkflowRun()
    return [
      { name: 'Opening a run of 2,000 events', result: opening, unit: 'ms', atMost: 300 },
      { name: 'Longest frame while it goes on', result: longestFrame, unit: 'ms', atMost: 32 },
    ]
  },

  async markdown() {
    const { after2KB, after200KB } = await measureStreamedWords()
    const share = after200KB / after2KB
    return [
      { name: 'Word drawn below 200 KB of an answer', result: after200KB, unit: 'ms', atMost: 2 },
      { name: 'The same, against one below 2 KB', result: share, unit: '×', atMost: 2 },
    ]
  },

  async document() {
    const { firstScreen, whole } = await measureOpenDocument()
    return [
      {
        name: 'First screen of a document of 200 KB',
        result: firstScreen,
        unit: 'ms',
        atMost: 100,
      },
      { name: 'All of it', result: whole, unit: 'ms', atMost: 300 },
    ]
  },

  async framedDocument() {
    const opening = await measureFramedDocument()
    return [{ name: 'HTML document in the program', result: opening, unit: 'ms', atMost: 140 }]
  },

  async deck() {
    const firstSlide = await measureOpenDeck()
    return [{ name: 'First slide of a deck of 40', result: firstSlide, unit: 'ms', atMost: 500 }]
  },

  async editor() {
    const { opening, openingAtOnce, openingMinutes, key, writing } = await measureEditor()
    return [
      { name: 'Edit a document of 200 KB', result: opening, unit: 'ms', atMost: 600 },
      { name: 'The same, before it was read', result: openingAtOnce, unit: 'ms', atMost: 600 },
      { name: 'One that defines its links', result: openingMinutes, unit: 'ms', atMost: 1200 },
      { name: 'Key in it', result: key, unit: 'ms', atMost: 16 },
      { name: 'Its text, after a word', result: writing, unit: 'ms', atMost: 50 },
    ]
  },
}
