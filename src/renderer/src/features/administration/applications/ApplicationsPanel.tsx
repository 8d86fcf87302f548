/*
 * Shows either the list of shared applications or the form for one of them, depending on whether
 * the editor holds an edited application. The Applications object belongs to the connection, so
 * list, form and dialogs work on the same resources and notices. Notices are drawn below both
 * views, which lets a message outlast the change from form to list. Reading again goes two ways:
 * the four resources are refreshed here, and a higher round tells the rows to read what they hold
 * themselves.
 */
import { Plus } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { Button } from '@renderer/kit/controls/Button'
import { useStarted } from '@renderer/kit/lib/useStarted'
import { useLocation } from '@renderer/kit/router/Router'
import { onePerPage } from '@renderer/kit/settings/onePerPage'
import { RefreshButton } from '@renderer/kit/settings/RefreshButton'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import { SectionNotice } from '@renderer/services/saving/SectionNotice'
import { reopenWhileSaving } from '@renderer/services/drafts/formEditor'
import { useSettingsNavigation } from '@renderer/services/workspace/useSettingsNavigation'
import { useOwnConnection } from '../useClient'
import { ApplicationList } from './ApplicationList'
import { type Applications, applicationsOf } from './applicationsOf'
import { ApplicationForm } from './form/ApplicationForm'
import { createAppEditor } from './form/createAppEditor'
import { findRowButton } from './rows/appRows'

/** A form is still open when people come back from another section. */
const useAppEditor = onePerPage(reopenWhileSaving(createAppEditor))

/** Everything that the whole deployment shares behind one credential each. */
export function ApplicationsPanel() {
  const connection = useOwnConnection()
  const applications = applicationsOf(connection)
  const { apps, blueprints, bot, formSaving, imageProviders, notices } = applications
  const resources = [
    useStarted(apps),
    useStarted(blueprints),
    useStarted(bot),
    useStarted(imageProviders),
  ]
  // Used for the refresh button alone: it does not show as refreshing during the first read, when
  // data is still null.
  const { data, refreshing } = useStore(apps.store)
  /** How often somebody has asked to read everything again. */
  const [round, setRound] = useState(0)
  // The editor outlives this component, so a form left open is found again here. It is given
  // formSaving to tell whether a save is still under way.
  const editor = useAppEditor(connection, formSaving)
  const { edited } = useStore(editor.store)
  useAuthorizedElsewhere(applications)

  const addButton = useRef<HTMLButtonElement>(null)

  function refresh() {
    // The round goes up with each request, from 0 to 1 and so on, because rows can notice nothing
    // but a changed value.
    setRound(round + 1)
    // The reads run side by side and are not awaited; each resource keeps its own outcome in its
    // store.
    for (const resource of resources) void resource.refresh()
  }

  // The list is unmounted while the form is open. That is why findOpener looks for the button when
  // it is called: the row button is a new element by then, and the add button serves where no row
  // is found.
  return (
    <>
      {edited ? (
        <ApplicationForm
          applications={applications}
          editor={editor}
          edited={edited}
          findOpener={() => findRowButton(edited.record) ?? addButton.current}
        />
      ) : (
        <SettingsGroup
          isFirst
          title="Workspace Apps"
          caption="Install integrations Deployment-wide with one shared credential. Most apps also give each user a personal App Toggle; Blueprints is Deployment-wide only."
          actions={
            <>
              <Button
                ref={addButton}
                onClick={() => {
                  notices.tell(null)
                  // Null opens an empty form; the list passes an application instead to edit that
                  // one.
                  void editor.open(null)
                }}
              >
                <Plus />
                Add MCP
              </Button>
              <RefreshButton
                isRefreshing={refreshing && data !== null}
                onRefresh={() => {
                  notices.tell(null)
                  refresh()
                }}
              />
            </>
          }
        >
          <ApplicationList
            applications={applications}
            round={round}
            onEdit={(app) => {
              notices.tell(null)
              void editor.open(app)
            }}
            onRetry={refresh}
          />
        </SettingsGroup>
      )}
      <SectionNotice notices={notices} />
    </>
  )
}

/** On the web people come back from an application by an address, which says once how it went. */
function useAuthorizedElsewhere({ notices }: Applications) {
  // The outcome is read from the query of the address, so the effect runs when search changes and
  // not just on the first render.
  const { search } = useLocation()
  const { openAdministration } = useSettingsNavigation()
  useEffect(() => {
    const query = new URLSearchParams(search)
    const outcome = query.get('workspaceAppOAuth')
    // An ordinary visit has no such parameter and must be left where it is.
    if (outcome === null) return
    const message = query.get('message')
    // A missing message is null and an empty one is '', and both fall back to the fixed text.
    if (outcome === 'success')
      notices.tell({ kind: 'success', message: message || 'Workspace App authorized.' })
    if (outcome === 'error')
      notices.tell({ kind: 'error', message: message || 'Workspace App authorization failed.' })
    // Also reached with an outcome that is neither success nor error: the section opens then
    // without a notice.
    openAdministration('workspace-apps')
  }, [search, notices, openAdministration])
}
