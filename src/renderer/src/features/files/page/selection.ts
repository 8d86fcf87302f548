import { type Checked, flag, having, listOf, nullable, oneOf, text } from '@shared/json/checks'
import { localValues, sessionValues } from '@renderer/kit/lib/storedValues'

const PATH_KEY = 'loomwell.fileBrowser.selectedPath.v1'
const HINT_KEY = 'loomwell.fileBrowser.selectedHint.v1'
const SCOPE_KEY = 'loomwell.fileBrowser.selectedScope.v1'
/** One for the page: what is opened anew begins at its top. */
export const DOCUMENT_SCROLL_KEY = 'loomwell.fileBrowser.documentScrollTop.v1'

const isHint = having(
  {},
  {
    type: oneOf(['directory', 'folder', 'document', 'file_asset']),
    contentType: nullable(text),
    accessSource: oneOf(['ordinary', 'company_wide']),
    companyWide: flag,
  },
)
/** How the selection was opened. */
export type SelectionHint = Checked<typeof isHint>

const isSelection = having(
  { path: text, hint: isHint },
  { otherPaths: listOf(text), documentId: text },
)
export type Selection = Checked<typeof isSelection>

/** What the history of the window says of the page: which file of which person was open. */
export const isVisit = having({ scopeKey: text, file: isSelection })

/** What the page shows when somebody comes back to it, as long as the window lasts. */
export interface StoredSelection {
  read(): Selection | null
  write(path: string, hint?: SelectionHint): void
}

function readHint(): SelectionHint {
  const hint = sessionValues.readJson(HINT_KEY)
  return isHint(hint) ? hint : {}
}

/** The selection of one person on one deployment; that of another is forgotten. */
export function storedSelection(scopeKey: string): StoredSelection {
  if (sessionValues.readText(SCOPE_KEY) !== scopeKey) {
    sessionValues.remove(PATH_KEY)
    sessionValues.remove(HINT_KEY)
    sessionValues.writeText(SCOPE_KEY, scopeKey)
  }
  // Older versions kept it beyond the window.
  localValues.remove(PATH_KEY)
  return {
    read() {
      const path = sessionValues.readText(PATH_KEY)
      const isOwn = sessionValues.readText(SCOPE_KEY) === scopeKey
      return path && isOwn ? { path, hint: readHint() } : null
    },
    write(path, hint) {
      if (path !== sessionValues.readText(PATH_KEY)) localValues.remove(DOCUMENT_SCROLL_KEY)
      sessionValues.writeText(PATH_KEY, path)
      if (hint) sessionValues.writeJson(HINT_KEY, hint)
      else sessionValues.remove(HINT_KEY)
    },
  }
}
