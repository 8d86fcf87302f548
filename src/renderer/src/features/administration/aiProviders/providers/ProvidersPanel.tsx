/*
 * Chooses which of four views of the AI providers is shown: the list, the catalog of presets, the
 * set-up of one, or the management of one. The current view sits in a store outside the component,
 * so it can outlive the panel. People move with `open`, while finished saves move with `follow`,
 * which gives way if the view has changed since. Each change of view also moves the keyboard focus
 * through `useFocusIn`. Failures and notices are rendered below whichever view is shown.
 */
import { useEffect, useLayoutEffect, useRef } from 'react'
import { useStore } from 'zustand'
import { recoverFocus } from '@renderer/kit/controls/recoverFocus'
import { useStarted } from '@renderer/kit/lib/useStarted'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { SectionNotice } from '@renderer/services/saving/SectionNotice'
import { useOwnConnection } from '../../useClient'
import { type AiSettings, aiSettingsOf } from '../aiSettingsOf'
import { errorSentence } from '../errorSentence'
import { ProvidersFailure } from '../ProvidersFailure'
import { openerId } from './openerId'
import { ProviderCatalog } from './ProviderCatalog'
import { ProviderList } from './ProviderList'
import { ProviderManagement } from './ProviderManagement'
import './ProvidersPanel.css'
import { ProviderSetup } from './ProviderSetup'
import { type ProvidersView, useProvidersPlace } from './providersPlace'

/** The services whose models the deployment uses. */
export function ProvidersPanel() {
  const settings = useStarted(aiSettingsOf(useOwnConnection()))
  const { data: providers } = useStore(settings.providers.store)
  const place = useProvidersPlace()
  const { view } = useStore(place)
  const panel = useFocusIn(view)

  // The cleanup reads the store when it runs, not the view of an earlier render. Leaving during a
  // set-up keeps it for the next visit; from the catalog or a managed provider, the next visit
  // begins with the list.
  useEffect(
    () => () => {
      if (place.getState().view.kind !== 'setup') place.setState({ view: { kind: 'list' } })
    },
    [place],
  )
  /** Whoever has gone on meanwhile stays where they are. */
  function follow(next: ProvidersView) {
    // Views are compared as objects, and `open` stores a new one each time. Someone who left a
    // set-up and came back to the same preset therefore counts as having gone on. Unlike `open`,
    // this leaves the notices alone, so what a save has reported is not taken away.
    if (place.getState().view === view) place.setState({ view: next })
  }
  function open(next: ProvidersView) {
    settings.notices.tell(null)
    place.setState({ view: next })
  }
  const openList = () => open({ kind: 'list' })
  const openCatalog = () => open({ kind: 'catalog' })

  // False for other views, and undefined while the providers are not loaded or when this one is
  // gone. A `manage` view without its provider thus falls through to the list.
  const managed = view.kind === 'manage' && providers?.find(({ id }) => id === view.id)
  return (
    <div ref={panel} className="ai-providers">
      {view.kind === 'catalog' ? (
        <ProviderCatalog
          settings={settings}
          onBack={openList}
          onChoose={(preset) => open({ kind: 'setup', preset })}
        />
      ) : view.kind === 'setup' ? (
        <ProviderSetup
          key={view.preset.key}
          settings={settings}
          preset={view.preset}
          onBack={openCatalog}
          onCreated={(id) => follow({ kind: 'manage', id })}
        />
      ) : managed ? (
        <ProviderManagement
          key={managed.id}
          settings={settings}
          provider={managed}
          onBack={openList}
          onDeleted={() => follow({ kind: 'list' })}
        />
      ) : (
        <ProviderList
          settings={settings}
          onAdd={openCatalog}
          onManage={(id) => open({ kind: 'manage', id })}
        />
      )}
      <SelectionFailures settings={settings} />
      <ProvidersFailure settings={settings} />
      <SectionNotice notices={settings.notices} />
    </div>
  )
}

/** Where the keyboard goes on: at the control that led to the view before, else at the first of the new one. */
function useFocusIn(view: ProvidersView) {
  const panel = useRef<HTMLDivElement>(null)
  const before = useRef(view)
  // A layout effect runs once the new view is in the document and before it is painted, so the
  // opener can be found by its id.
  useLayoutEffect(() => {
    const left = before.current
    before.current = view
    // True on the first run, so opening the panel does not move the focus.
    if (left === view) return
    // Coming back from managing `p1` looks for the button `ai-provider-p1`; coming back from a
    // set-up looks for the one named by the preset key. The list and the catalog have no opener,
    // so the first button in the panel is used.
    const name =
      left.kind === 'manage' ? left.id : left.kind === 'setup' ? left.preset.key : undefined
    const opener = name && document.getElementById(openerId(name))
    recoverFocus(opener || panel.current?.querySelector('button'))
  }, [view])
  return panel
}

/**
 * The two settings are read separately, so either can fail and be retried without the other.
 */
function SelectionFailures({ settings }: { settings: AiSettings }) {
  const review = useStore(settings.review.store)
  const image = useStore(settings.image.store)
  return (
    <>
      {review.error && (
        <ReadFailure
          text={`Auto approve settings are unavailable: ${errorSentence(review.error)}`}
          isRetrying={review.refreshing}
          onRetry={() => void settings.review.refresh()}
        />
      )}
      {image.error && (
        <ReadFailure
          text={`Image model settings are unavailable: ${errorSentence(image.error)} Configure an Image Model before using image attachments or image tools.`}
          isRetrying={image.refreshing}
          onRetry={() => void settings.image.refresh()}
        />
      )}
    </>
  )
}
