/*
 * Takes a window's request through choosing, opening, preparing and leasing until a folder is
 * registered in FolderConnections for one conversation. An expected obstacle is thrown as
 * SetupEnded by the step that meets it, and connectFolder turns it into a result with an error
 * text; other errors reject. The opened files belong to connectFolder until connections.add
 * accepts them, and a lease already created is withdrawn when a later step fails. The signed-in
 * owner and the folder can change during an await, so both are checked again between steps.
 */
import { realpath } from 'node:fs/promises'
import { basename } from 'node:path'
import type { HostDialogs, HostWindow } from '@loomwell/desktop-host'
import type {
  ConnectPreparedRequest,
  ConnectPreparedResult,
  PreparedConversation,
} from '@shared/bridge'
import { flag, having, nullable, text } from '@shared/json/checks'
import { isNotOffered } from '../../loomwellClient/transport'
import { openLocalFiles, type LocalFiles } from '../files'
import type { FolderConnections } from './connections'
import type { Leases } from './leases'
import type { FolderOwner, FolderOwners } from './owners'
import type { SavedFolders } from './savedFolders'

const SIGNED_OUT = 'Sign in to connect a local folder.'
const UNSUPPORTED_SYSTEM =
  'Local folders cannot be connected on this system yet. You can still use ordinary Chat.'
const NO_JOURNAL =
  'Local folders cannot be connected while the keychain of this computer is locked or missing, or its disk is full. You can still use ordinary Chat.'
const NOT_SAVED = 'That saved folder is no longer available. Choose Add Folder to select it again.'
const SAVED_UNAVAILABLE =
  'This saved folder is missing or unavailable. Choose Add Folder to select it again.'
const CHOSEN_UNAVAILABLE =
  'The selected folder is unavailable. Choose another folder and try again.'
const BECAME_UNAVAILABLE = 'The selected folder became unavailable. Choose it again and retry.'
const UNSUPPORTED_DEPLOYMENT =
  'This Deployment does not support Local Folder setup yet. You can still use ordinary Chat.'
const NOT_PREPARED =
  'Could not prepare this Chat for a local folder. Your draft is unchanged; try again or send it without a folder.'
const FORMER_STILL_LEASED =
  'The previous folder was removed, but the new folder could not be added yet. Local access is off; try again after the previous connection expires (up to 45 seconds).'
const NOT_CONFIRMED =
  'The Chat is ready, but the folder connection could not be confirmed. Local access is off; you can send normally or retry after the previous connection expires (up to 45 seconds).'
const FOLDER_CHANGED =
  'The selected folder changed or became unavailable during setup. Local access is off; choose the folder again to connect.'
const CLOCK_AHEAD =
  'The Chat is ready, but the clock of this computer is too far ahead to connect a folder. Local access is off; set the clock and choose the folder again, or send normally.'
/**
 * The three LEFT messages go by stage: before the conversation is prepared, right after that, and
 * once the former folder or the new lease has been dealt with.
 */
const LEFT_BEFORE = 'The signed-in Deployment changed before setup finished. Nothing was connected.'
const LEFT_PREPARING =
  'The signed-in Deployment changed during setup. The prepared Chat was not opened.'
const LEFT_CONNECTING = 'The signed-in Deployment changed during setup. Nothing was connected.'

export interface FolderSetupDeps {
  dialogs: Pick<HostDialogs, 'openFile'>
  owners: FolderOwners
  leases: Leases
  connections: FolderConnections
  savedFolders: SavedFolders
  /** Rejects when the steps of operations could not be recorded. */
  openJournal(): Promise<void>
}

/** Why nothing was connected, in words for the person. */
class SetupEnded extends Error {
  /**
   * The conversation is passed once it has been prepared, so that the window can still go on with
   * it although no folder came of the setup.
   */
  constructor(
    message: string,
    readonly conversation: PreparedConversation | null = null,
  ) {
    super(message)
  }
}

const connected = (result: Partial<ConnectPreparedResult>): ConnectPreparedResult => ({
  conversation: null,
  connection: null,
  shortcut: null,
  error: null,
  ...result,
})

/** Connects a folder that the person chooses to a conversation that has not begun. Returns null when they choose none. */
export async function connectFolder(
  deps: FolderSetupDeps,
  value: unknown,
  window: HostWindow,
): Promise<ConnectPreparedResult | null> {
  // Stands outside the try: a malformed request rejects and never becomes a result with a message
  // for the person.
  const request = parseRequest(value)
  // Ends an expired or foreign connection of this conversation even if the person then cancels the
  // dialog.
  deps.connections.forgetUnusable(request.conversationId)
  let files: LocalFiles | undefined
  try {
    const owner = deps.owners.current()
    if (!owner) throw new SetupEnded(SIGNED_OUT)
    // ConfinedFolder reaches files through /proc/self/fd, which Linux provides.
    if (process.platform !== 'linux') throw new SetupEnded(UNSUPPORTED_SYSTEM)
    await requireJournal(deps)
    const path = await choosePath(deps, owner, request, window)
    if (path === null) return null
    // The dialog may have stayed open for long, and another person or deployment may be active by
    // now.
    requireOwner(deps, owner, LEFT_BEFORE)
    files = await openChosen(path, request)
    return await connectFiles(deps, { owner, request, path, files })
  } catch (error) {
    // Reached only when connections.add has not taken the files over, so no live connection loses
    // its handles here. Before openChosen has returned there is nothing to close.
    await files?.close()
    if (!(error instanceof SetupEnded)) throw error
    return connected({ conversation: error.conversation, error: error.message })
  }
}

/** A folder in which nothing can be done must not look connected. */
async function requireJournal(
  { openJournal }: FolderSetupDeps,
  conversation?: PreparedConversation,
): Promise<void> {
  try {
    // Called twice in a setup: before the dialog, so that nobody chooses a folder in vain, and
    // again under the new lease, just before agents could start to work.
    await openJournal()
  } catch (error) {
    console.error('[localFolders] Operations could not be recorded; no folder is connected.', error)
    throw new SetupEnded(NO_JOURNAL, conversation)
  }
}

function requireOwner({ owners }: FolderSetupDeps, owner: FolderOwner, message: string) {
  if (!owners.isCurrent(owner)) throw new SetupEnded(message)
}

async function choosePath(
  { dialogs, savedFolders }: FolderSetupDeps,
  owner: FolderOwner,
  { shortcutId }: ConnectPreparedRequest,
  window: HostWindow,
): Promise<string | null> {
  if (shortcutId === undefined) {
    const question = { title: 'Add folder', button: 'Add folder', filters: [], folder: true }
    return dialogs.openFile(question, window)
  }
  // Looked up for this owner, so an id that was saved by another user or for another deployment is
  // not found.
  const saved = savedFolders.find(shortcutId, owner)
  if (!saved) throw new SetupEnded(NOT_SAVED)
  return saved.path
}

async function openChosen(
  path: string,
  { shortcutId }: ConnectPreparedRequest,
): Promise<LocalFiles> {
  const isSaved = shortcutId !== undefined
  // For example, /home/a/docs was saved and docs is now a link to /mnt/docs: root is then
  // /mnt/docs, the two differ, and the files are closed again. A folder picked in the dialog may
  // be reached through a link, as no earlier path is known for it.
  const files = await openLocalFiles(path).catch(() => null)
  // A saved folder is known by its real path: somewhere along it there is a link now.
  if (files && (!isSaved || files.root === path)) return files
  await files?.close()
  throw new SetupEnded(isSaved ? SAVED_UNAVAILABLE : CHOSEN_UNAVAILABLE)
}

interface Setup {
  owner: FolderOwner
  request: ConnectPreparedRequest
  /** As it was chosen. */
  path: string
  files: LocalFiles
}

/** The connection that comes of it closes the files; else the caller does. */
async function connectFiles(deps: FolderSetupDeps, setup: Setup): Promise<ConnectPreparedResult> {
  const { connections, leases, savedFolders } = deps
  const { files, owner, request } = setup
  const { conversationId } = request
  if (!(await isStillChosen(setup))) throw new SetupEnded(BECAME_UNAVAILABLE)
  requireOwner(deps, owner, LEFT_BEFORE)
  const former = connections.find(conversationId)
  // Choosing the connected folder again keeps its lease. The handle is checked too, because
  // another folder may have taken the same path since.
  const isSame = former?.files.root === files.root && (await former.files.isStillThere())
  // The former connection may have expired or been replaced while isStillThere ran, so it is
  // looked up once more before its status is returned.
  if (isSame && connections.find(conversationId) === former) {
    // The former connection holds files of its own; the ones just opened are not needed.
    await files.close()
    return connected({ connection: former.status })
  }

  // Comes before the former folder is disconnected, so a failure here leaves that connection
  // working.
  const conversation = await leases.prepareConversation(owner, request).catch((error: unknown) => {
    throw new SetupEnded(isUnsupported(error) ? UNSUPPORTED_DEPLOYMENT : NOT_PREPARED)
  })
  // From here on, a changed owner ends the setup without handing over the conversation, which was
  // prepared for the owner who has left.
  requireOwner(deps, owner, LEFT_PREPARING)
  if (former) {
    // Local access ends before the deployment is told, so a rejection means that access is already
    // off while the old lease may still run there.
    await connections.disconnect(conversationId).catch(() => {
      throw new SetupEnded(FORMER_STILL_LEASED, conversation)
    })
    requireOwner(deps, owner, LEFT_CONNECTING)
  }
  // The basename of / is empty, hence the fallback.
  const name = basename(files.root) || 'Local folder'
  const lease = await leases.create(owner, conversationId, name).catch(() => {
    throw new SetupEnded(NOT_CONFIRMED, conversation)
  })
  // A lease exists from here on. A failure withdraws it first and is then thrown on to
  // connectFolder, which closes the files. The withdrawal swallows a refusal by the deployment, so
  // the first error is the one reported.
  try {
    return await connectWithLease()
  } catch (error) {
    await connections.withdraw(owner, lease)
    throw error
  }

  async function connectWithLease() {
    requireOwner(deps, owner, LEFT_CONNECTING)
    await requireJournal(deps, conversation)
    if (!(await isStillChosen(setup))) throw new SetupEnded(FOLDER_CHANGED, conversation)
    // Nothing is awaited between this check and add, so the owner cannot change in between.
    requireOwner(deps, owner, LEFT_CONNECTING)
    // A lease that has only just been given lasts longer than that, unless the clocks differ.
    if (!connections.add(owner, lease, files)) throw new SetupEnded(CLOCK_AHEAD, conversation)
    return connected({
      conversation,
      connection: lease.status,
      shortcut: remember(savedFolders, files.root, owner),
    })
  }
}

/** Whether the chosen path still leads to the folder that was opened. */
const isStillChosen = async ({ files, path }: Setup) =>
  (await realpath(path).catch(() => null)) === files.root && files.isStillThere()

/** A folder is connected whether or not it can be saved. */
function remember(savedFolders: SavedFolders, root: string, owner: FolderOwner) {
  // The connection is already in place here. An error that got out would withdraw it because of a
  // mere shortcut.
  try {
    return savedFolders.remember(root, owner)
  } catch (error) {
    console.warn('[localFolders] The folder could not be saved for the next time.', error)
    return null
  }
}

/**
 * Besides the transport's own verdict, the wording of the error counts: a message such as "Route
 * unavailable" matches in any case of letters.
 */
const isUnsupported = (error: unknown) =>
  isNotOffered(error) ||
  (error instanceof Error && /404|not found|route unavailable/i.test(error.message))

/**
 * An ordinary UUID has 36 characters: 8 hex digits, a hyphen and 27 more digits or hyphens. Up to
 * 36 are allowed in that last part.
 */
const CONVERSATION_ID = /^[0-9a-f]{8}-[0-9a-f-]{27,36}$/i
const isRequest = having(
  { conversationId: text, projectId: nullable(text), companyWideSearch: flag, approveMode: text },
  { pendingTitle: text, shortcutId: text },
)

function parseRequest(value: unknown): ConnectPreparedRequest {
  if (isRequest(value) && CONVERSATION_ID.test(value.conversationId)) return value
  throw new Error('invalid_conversation')
}
