/*
 * Pages that announce a part of the workspace: each export renders the shared ComingPage with an
 * icon, a title and a sentence on what the page will offer. They take no props, keep no state and
 * load nothing.
 */
import {
  Bot,
  Calendar as CalendarIcon,
  CalendarClock,
  FileUp,
  Folder,
  Inbox as InboxIcon,
  Mic,
  Workflow,
} from 'lucide-react'
import { ComingPage } from '@renderer/kit/pages/ComingPage'

/**
 * The title that people see is "Spaces", so a search for the visible text doesn't lead to this
 * name.
 */
export const FileBrowser = () => (
  <ComingPage
    icon={Folder}
    title="Spaces"
    promise="Your team’s documents, in spaces and folders, to read, sort and share."
  />
)

export const Recordings = () => (
  <ComingPage
    icon={Mic}
    title="Recordings"
    promise="Your meetings to listen to again, with transcript, summary and action points."
  />
)

/**
 * The icon is imported as InboxIcon because the export itself takes the name Inbox. Calendar below
 * does the same.
 */
export const Inbox = () => (
  <ComingPage
    icon={InboxIcon}
    title="Inbox"
    promise="What people and agents want you to know, and what waits for your answer."
  />
)

export const Agents = () => (
  <ComingPage
    icon={Bot}
    title="Sub-agents"
    promise="The agents that your chats can hand work to, and what each of them may do."
  />
)

export const Calendar = () => (
  <ComingPage
    icon={CalendarIcon}
    title="Calendar"
    promise="Your day, week and month, and an agent that plans them with you."
  />
)

export const Schedules = () => (
  <ComingPage
    icon={CalendarClock}
    title="Schedules"
    promise="Work that agents take up by themselves, once or again and again."
  />
)

export const Workflows = () => (
  <ComingPage
    icon={Workflow}
    title="Workflows"
    promise="Steps that agents and people take in turn, and how each run is going."
  />
)

export const FileDrop = () => (
  <ComingPage
    icon={FileUp}
    title="File drop"
    promise="A place to hand over many files at once and have them put where they belong."
  />
)
