/*
 * Shows the state of the classification check for an item about to be relocated: running, failed,
 * or done with counts and a sample of paths. Once it is done and something is unclassified, a
 * select offers a label, worded as required or optional. The component keeps no state; the label
 * comes from the caller and goes back through onLabel.
 */
import { counted } from '@shared/text/counted'
import {
  type Classification,
  CLASSIFICATION_CHOICES,
  type ClassificationPreflight,
} from '@renderer/services/loomwell/classification'
import { Select } from '@renderer/kit/controls/Select'
import type { ResourceState } from '@renderer/services/reading/useResource'

interface PreflightNoticeProps {
  preflight: Pick<ResourceState<ClassificationPreflight>, 'data' | 'error'>
  /** Whether the content may not go on without a label. */
  isLabelRequired: boolean
  /**
   * Null stands for no choice. The select works with strings, so null becomes the empty option on
   * the way in and the empty option becomes null on the way out.
   */
  label: Classification | null
  onLabel(label: Classification | null): void
}

/**
 * The empty option here is only a prompt, while its optional counterpart is a valid answer that
 * leaves the content as it is.
 */
const REQUIRED = {
  caption: 'Choose a label for Unclassified content',
  name: 'Required classification for Unclassified content',
  empty: 'Choose label…',
}
const OPTIONAL = {
  caption: 'Optionally label Unclassified content',
  name: 'Optional classification for Unclassified content',
  empty: 'Leave Unclassified',
}

/** What the item holds, and a label for whatever has none. */
export function PreflightNotice({
  preflight,
  isLabelRequired,
  label,
  onLabel,
}: PreflightNoticeProps) {
  // Neither data nor error means that the check hasn't ended yet.
  if (!preflight.data && !preflight.error) {
    return (
      <div className="move-classification" role="status">
        Checking classification before relocation…
      </div>
    )
  }
  // Only an error without data ends here; if data is present, it is shown even beside an error.
  if (!preflight.data) {
    return (
      <div className="move-classification move-classification--failed" role="alert">
        Unable to verify classification. Relocation is blocked until the current item state can be
        checked.
      </div>
    )
  }
  const { eligibleCount, unclassifiedCount, sample, sampleTruncated } = preflight.data
  const words = isLabelRequired ? REQUIRED : OPTIONAL
  return (
    <div className="move-classification">
      <p role="status">
        {`${counted(eligibleCount, 'content item')} checked; ${unclassifiedCount} Unclassified.`}
        {sampleTruncated && ' The sample is truncated.'}
      </p>
      {unclassifiedCount > 0 && sample.length > 0 && (
        <ul aria-label="Unclassified content sample">
          {sample.map(({ nodeId, path }) => (
            <li key={nodeId} title={path}>
              {path}
            </li>
          ))}
        </ul>
      )}
      {unclassifiedCount > 0 && (
        <label>
          {words.caption}
          <Select
            aria-label={words.name}
            value={label ?? ''}
            options={[{ value: '', label: words.empty }, ...CLASSIFICATION_CHOICES]}
            onChange={(value) => onLabel(value || null)}
          />
        </label>
      )}
    </div>
  )
}
