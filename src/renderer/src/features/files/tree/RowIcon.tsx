/*
 * Chooses the icon of a tree row: folders by what they are and whether they are open, other rows
 * by content type and file extension. The first check that matches wins.
 */
import {
  BookUp,
  File,
  FileCode,
  FileSpreadsheet,
  FileText,
  Folder,
  FolderOpen,
  Image,
  type LucideIcon,
  Trash2,
} from 'lucide-react'
import { createElement } from 'react'
import { hasExtension } from '@shared/knowledge/fileExtensions'
import { SKILLS_ROOT } from '@shared/knowledge/pathRoots'
import type { KnowledgeTreeEntry } from '@renderer/services/loomwell/knowledge/knowledgeClient'
import { isGalleryImage } from '../galleryImage'
import type { NodeRow } from './treeRows'

function leafIconFor(entry: KnowledgeTreeEntry): LucideIcon {
  const { name, type, content_type } = entry
  if (content_type?.startsWith('image/') || isGalleryImage(entry)) return Image
  if (content_type === 'application/pdf' || hasExtension(name, ['pdf'])) return FileText
  if (hasExtension(name, ['html', 'htm'])) return FileCode
  if (hasExtension(name, ['xlsx', 'xls', 'csv'])) return FileSpreadsheet
  // A file_asset named report.csv has already left with the spreadsheet icon; one named notes.zip
  // gets here and becomes a plain File.
  return type === 'file_asset' ? File : FileText
}

function iconFor({ entry, isFolder, isTrash, isOpen }: NodeRow): LucideIcon {
  if (!isFolder) return leafIconFor(entry)
  // Asked before isOpen, so a trash row keeps its icon whether open or closed.
  if (isTrash) return Trash2
  if (entry.path === SKILLS_ROOT) return BookUp
  return isOpen ? FolderOpen : Folder
}

export const RowIcon = ({ row }: { row: NodeRow }) => createElement(iconFor(row))
