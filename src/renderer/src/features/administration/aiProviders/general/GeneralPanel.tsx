/*
 * Lays out the model settings in three tabs and marks the tabs that need attention. It reads the
 * providers once, derives the model options from them, and hands both settings and options to the
 * sections, which read and save their own selections. The panels wait for the provider list, while
 * read failures and save notices appear around the tabs.
 */
import { CircleAlert } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useStore } from 'zustand'
import { Tabs } from '@renderer/kit/controls/Tabs'
import { useStarted } from '@renderer/kit/lib/useStarted'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { LoadingRows } from '@renderer/kit/settings/ListRest'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import type { AiModelSelection } from '@renderer/services/loomwell/aiProviders/aiProviderRecords'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { SectionNotice } from '@renderer/services/saving/SectionNotice'
import type { ResourceState } from '@renderer/services/reading/useResource'
import { useOwnConnection } from '../../useClient'
import { aiSettingsOf } from '../aiSettingsOf'
import { ModelChoiceSection } from '../modelChoice/ModelChoiceSection'
import { modelKey, modelOptionsOf } from '../modelOptions'
import { ProvidersFailure } from '../ProvidersFailure'
import { AutoApprove } from './AutoApprove'
import { DefaultModel } from './DefaultModel'
import './GeneralPanel.css'
import { ImageModel } from './ImageModel'
import { SmallModel } from './SmallModel'

type TabName = 'default' | 'small' | 'auto'

/** Which models the deployment works with. */
export function GeneralPanel() {
  const settings = useStarted(aiSettingsOf(useOwnConnection()))
  const { data: providers, loading } = useStore(settings.providers.store)
  // These three selections are read here just for the marks on the tabs and the chat failure above
  // them; the sections subscribe to the stores themselves.
  const chat = useStore(settings.chat.store)
  // A failed read of this one puts no mark on its tab, unlike chat and review. SmallModel reports
  // the failure inside the panel.
  const small = useStore(settings.small.store)
  const review = useStore(settings.review.store)
  // Switching tabs sets the hidden attribute and unmounts nothing, so a choice not saved yet
  // survives a visit to another tab.
  const [tab, setTab] = useState<TabName>('default')
  // The array stays the same object until the providers change, which lets ModelChoices memoize on
  // it.
  const options = useMemo(() => modelOptionsOf(providers ?? []), [providers])

  // Data that is still null has not been read and does not count as unusable, so no mark flashes
  // up while loading.
  const isUnusable = ({ data }: ResourceState<AiModelSelection>) =>
    data !== null && !options.some(({ value }) => value === modelKey(data))
  // The mark also waits for the providers. Until they arrive options is empty, and a perfectly
  // good saved model would look unusable.
  const item = (value: TabName, label: string, needsAttention: boolean) => ({
    value,
    label: (
      <>
        {label}
        {providers && needsAttention && <TabAlert />}
      </>
    ),
  })
  const general = { settings, options }
  return (
    <SettingsGroup isFirst title="AI General">
      {chat.error && (
        <ReadFailure
          text={`Chat model settings are unavailable: ${formatLoomwellError(chat.error)}`}
          isRetrying={chat.refreshing}
          onRetry={() => void settings.chat.refresh()}
        />
      )}
      <Tabs
        label="AI General settings"
        className="ai-models-tabs"
        items={[
          item('default', 'Default Model', isUnusable(chat) || chat.error !== null),
          item('small', 'Small Model', isUnusable(small) && !small.error),
          item('auto', 'Auto approve', isUnusable(review) || review.error !== null),
        ]}
        value={tab}
        onChange={setTab}
        keepsPanels
      >
        {providers && (
          <>
            <div hidden={tab !== 'default'}>
              <DefaultModel {...general} />
              <ModelChoiceSection {...general} />
            </div>
            <div hidden={tab !== 'small'}>
              <SmallModel {...general} />
              <ImageModel {...general} />
            </div>
            <div hidden={tab !== 'auto'}>
              <AutoApprove {...general} />
            </div>
          </>
        )}
        {loading && <LoadingRows text="Loading AI providers…" />}
      </Tabs>
      <ProvidersFailure settings={settings} />
      <SectionNotice notices={settings.notices} />
    </SettingsGroup>
  )
}

/**
 * The hidden text opens with a colon because it follows the tab label: a screen reader gets "Small
 * Model: attention required".
 */
const TabAlert = () => (
  <span className="ai-models-alert">
    <CircleAlert />
    <span className="visually-hidden">: attention required</span>
  </span>
)
