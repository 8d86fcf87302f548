/*
 * Shows one card for each Google file that a turn worked on or linked to. Spreadsheets and
 * documents with actions come first, then the links to files not yet shown. Each card starts with
 * the title and kind it was given and, unless the title is already known to come from Google, asks
 * for the real ones through the current connection. An answer that arrives and fits replaces both,
 * and a failure leaves the card as it was.
 */
import { counted } from '@shared/text/counted'
import { Pencil, Plus } from 'lucide-react'
import { useEffect, useState } from 'react'
import { Disclosure } from '@renderer/kit/controls/Disclosure'
import {
  type GoogleFile,
  readGoogleFileTitle,
} from '@renderer/services/loomwell/integrations/googleFileTitle'
import { readUntilAnswered } from '@renderer/services/reading/readUntilAnswered'
import { useConnection } from '@renderer/services/session/connection'
import type { DocActivity, SheetActivity } from '../activities/googleCollections'
import type { LiveActivity } from '../activities/liveActivity'
import { sheetActionLabel } from '../activities/toolCopy/googleToolCopy'
import '../messages/results/resultCard.css'
import { ActivityIcon } from '../workViews/ActivityIcon'
import type { GoogleWorkspaceLink } from './googleLinks'
import './GoogleWorkspaceCards.css'

/**
 * Keyed by the kind of a link, so a card whose kind changes after Google's answer changes its name
 * and icon with it.
 */
const PROVIDERS = {
  spreadsheet: { name: 'Google Sheets', iconKey: 'googleSheets' },
  document: { name: 'Google Docs', iconKey: 'googleDocs' },
  file: { name: 'Google Drive', iconKey: 'googleDrive' },
} as const

interface GoogleWorkspaceCardsProps {
  spreadsheets?: readonly SheetActivity[]
  documents?: readonly DocActivity[]
  links?: readonly GoogleWorkspaceLink[]
}

/** The files at Google that a turn worked on or links to. */
export function GoogleWorkspaceCards({
  spreadsheets = [],
  documents = [],
  links = [],
}: GoogleWorkspaceCardsProps) {
  // Collects the ids of both kinds, so that a link to a file the turn also worked on doesn't add a
  // second card for it.
  const edited = new Set([...spreadsheets, ...documents].map(({ id }) => id))
  return (
    <>
      {spreadsheets.map(({ id, title, actions }) => (
        <GoogleWorkspaceCard
          key={id}
          link={{
            kind: 'spreadsheet',
            id,
            title: title ?? links.find((link) => link.id === id)?.title,
            href: `https://docs.google.com/spreadsheets/d/${encodeURIComponent(id)}/edit`,
          }}
          actions={actions}
          hasTitle={Boolean(title)}
        />
      ))}
      {documents.map(({ id, title, actions }) => (
        <GoogleWorkspaceCard
          key={id}
          link={{
            kind: 'document',
            id,
            title,
            href: `https://docs.google.com/document/d/${encodeURIComponent(id)}/edit`,
          }}
          actions={actions}
          hasTitle
        />
      ))}
      {links
        .filter(({ id }) => !edited.has(id))
        .map((link) => (
          <GoogleWorkspaceCard key={link.id} link={link} />
        ))}
    </>
  )
}

interface GoogleWorkspaceCardProps {
  link: GoogleWorkspaceLink
  /**
   * Absent for a file that was merely linked to, which then has neither marks nor a list of
   * actions.
   */
  actions?: readonly LiveActivity[]
  /** Whether the title comes from Google itself and not from an agent's words. */
  hasTitle?: boolean
}

function GoogleWorkspaceCard({ link, actions = [], hasTitle = false }: GoogleWorkspaceCardProps) {
  const file = useGoogleFile(link, hasTitle)
  // Google's answer goes before the link: a plain Drive link of kind `file` can turn into a
  // `document` and then shows as Google Docs.
  const kind = file?.kind ?? link.kind
  const title = file?.title ?? link.title
  const { name, iconKey } = PROVIDERS[kind]
  // Only completed actions count, so an attempt to create or edit that did not complete earns no
  // mark, though it is still listed among the actions.
  const did = (...tools: string[]) =>
    actions.some(({ tool, action }) => action === 'completed' && tools.includes(tool ?? ''))
  const isCreated = did('createGoogleSpreadsheet', 'createGoogleDoc')
  const isEdited = did('editGoogleDoc')
  return (
    <section className="result-card google-file" aria-label={title || `Google ${kind}`}>
      <ActivityIcon iconKey={iconKey} />
      <div className="result-card-text">
        <a
          className="result-card-title google-file-link"
          href={link.href}
          target="_blank"
          rel="noreferrer"
          title={title}
        >
          {title || `Open ${kind}`}
        </a>
        <span>{name}</span>
      </div>
      {(isCreated || isEdited) && (
        <div className="google-file-marks">
          {isCreated && (
            <span>
              <Plus /> Created
            </span>
          )}
          {isEdited && (
            <span>
              <Pencil /> Edited
            </span>
          )}
        </div>
      )}
      {actions.length > 0 && (
        <Disclosure
          label={counted(actions.length, 'action')}
          regionName={link.kind === 'document' ? 'Document actions' : 'Spreadsheet actions'}
        >
          <ul className="google-file-actions">
            {actions.map((action, at) => (
              <li key={action.operationId ?? at}>
                <b>{actionLabel(action)}</b>
                <span>{action.googleDocDetail ?? action.sheetDetail}</span>
              </li>
            ))}
          </ul>
        </Disclosure>
      )}
    </section>
  )
}

/**
 * The two document tools have fixed labels here, and everything else is labelled as a spreadsheet
 * action.
 */
function actionLabel(action: LiveActivity): string | undefined {
  if (action.tool === 'createGoogleDoc') return 'Created Google Doc'
  if (action.tool === 'editGoogleDoc') return 'Edited Google Doc'
  return sheetActionLabel(action)
}

/** Asks what a file is called; null until that is known, and when the user may not see the file. */
function useGoogleFile({ id, kind }: GoogleWorkspaceLink, isKnown: boolean): GoogleFile | null {
  const connection = useConnection()
  const [file, setFile] = useState<GoogleFile | null>(null)

  // Depends on the id and kind, not on the link object: the parent builds new link objects for its
  // spreadsheets and documents at each render, which would otherwise start the request again every
  // time.
  useEffect(() => {
    // Without a connection nothing is asked. The effect runs again once there is one, as the
    // connection is among its dependencies.
    if (!connection || isKnown) return
    const { session, transport } = connection
    const life = new AbortController()
    // The reading ends with whichever comes first, the end of this effect or the end of the
    // session.
    const signal = AbortSignal.any([life.signal, session.signal])
    readUntilAnswered(() => readGoogleFileTitle(transport, id, signal), signal).then(
      (answer) => {
        const title = answer.title.trim()
        // A link of kind `file` accepts any kind, while a more specific one must agree: a
        // `spreadsheet` link ignores an answer of kind `document`. A blank title is ignored too,
        // so it can't wipe out the one the card has.
        if (title && (kind === 'file' || kind === answer.kind)) setFile({ ...answer, title })
      },
      // The card keeps the words of the agent.
      () => {},
    )
    // Clearing the file keeps the title of the previous id from showing on a card that now stands
    // for another.
    return () => {
      life.abort()
      setFile(null)
    }
  }, [connection, id, kind, isKnown])

  return file
}
