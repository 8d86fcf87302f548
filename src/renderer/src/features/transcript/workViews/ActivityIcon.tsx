/*
 * Draws the icon of an activity row: a key that belongs to the activity images becomes an img, any
 * other key a Lucide glyph.
 */
import {
  Bell,
  BookOpenText,
  Bot,
  Calendar,
  Clock,
  FilePen,
  FileText,
  Folder,
  Globe,
  History,
  Image,
  Laptop,
  type LucideIcon,
  Search,
  Trash2,
  User,
  Workflow,
  Zap,
} from 'lucide-react'
import type { ActivityIconKey } from '../activities/toolCopy/toolActivityCopy'
import { ACTIVITY_IMAGES, type ActivityImageKey, isActivityImage } from './activityImages'

/**
 * The key type leaves out the image keys, so a new icon key without an image fails type checking
 * until it gets a glyph here.
 */
const GLYPHS: Readonly<Record<Exclude<ActivityIconKey, ActivityImageKey>, LucideIcon>> = {
  bell: Bell,
  bot: Bot,
  calendar: Calendar,
  clock: Clock,
  computer: Laptop,
  deleted: Trash2,
  folder: Folder,
  globe: Globe,
  history: History,
  image: Image,
  person: User,
  read: FileText,
  search: Search,
  skill: BookOpenText,
  workflow: Workflow,
  write: FilePen,
  zap: Zap,
}

/** Decorates a row that says in words what it is about. */
export function ActivityIcon({ iconKey }: { iconKey: ActivityIconKey }) {
  if (isActivityImage(iconKey))
    return <img className="activity-image" src={ACTIVITY_IMAGES[iconKey]} alt="" />
  const Glyph = GLYPHS[iconKey]
  return <Glyph />
}
