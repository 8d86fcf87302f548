/*
 * Shows a planned installation for a last look and starts it once somebody has confirmed that they
 * have reviewed it. The source tree comes from the blueprint's detail and the destinations from
 * the plan, so both can be seen while the file contents are still loading. The contents arrive
 * later in the same review step, and until then neither the tick nor the install button can be
 * used. A plan with conflicts that cannot be installed offers only the way back, from where a new
 * plan can be made.
 */
import { ArrowLeft, TriangleAlert } from 'lucide-react'
import { useRef, useState } from 'react'
import { useStore } from 'zustand'
import { formatLoomwellPathForDisplay } from '@shared/knowledge/pathRoots'
import { Button } from '@renderer/kit/controls/Button'
import { CheckBox } from '@renderer/kit/controls/CheckBox'
import { ExactText } from '@renderer/kit/controls/ExactText'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { ListPane } from '@renderer/kit/pages/ListPane'
import { WaitingCard } from '@renderer/kit/pages/WaitingCard'
import type { InstallationPlan } from '@renderer/services/loomwell/blueprints/installationRecords'
import type { ReviewedFile } from '@renderer/services/loomwell/blueprints/reviewContent'
import { useFirstFocus } from '../useFirstFocus'
import type { Installation, Review } from './createInstallation'
import './InstallationReview.css'
import { PathTree } from './PathTree'
import type { TreePath } from './buildTree'

interface InstallationReviewProps {
  installation: Installation
  review: Review
}

/** Every folder and file that would come, before anything is written. */
export function InstallationReview({ installation, review }: InstallationReviewProps) {
  const { detail } = installation
  const { files, plan } = review
  // While an installation is being sent, the way back, the tick and the install button are all
  // held. A new review clears an old error from this store before it is shown.
  const { error, isSaving } = useStore(installation.installing.store)
  // Starts with the first source file; a blueprint without files leaves it undefined, and no
  // contents are shown.
  const [selected, setSelected] = useState(detail.files[0]?.path)
  const first = useRef<HTMLDivElement>(null)
  useFirstFocus(first)
  // Undefined until the contents have arrived, then found by the path that is already selected, so
  // a choice made during loading counts. The region around it is keyed by that path: another file
  // gets a new element, which starts at its top and not where the last one was scrolled to.
  const shown = files?.find(({ path }) => path === selected)
  return (
    <div className="blueprint-review">
      <header>
        <Button
          variant="ghost"
          className="blueprint-back"
          waiting={isSaving}
          onClick={installation.backToChoice}
        >
          <ArrowLeft />
          Back to destinations
        </Button>
        <h3>
          {!plan.installable && <TriangleAlert />}
          Review installation
        </h3>
        <p>
          Inspect destinations and every source file before installing {detail.title}. Source
          contents are shown before installation substitutions.
        </p>
        {error && <FormMessage role="alert">{error}</FormMessage>}
        <Remarks title="Resolve conflicts" texts={plan.conflicts} />
        <Remarks title="Warnings" texts={plan.warnings} />
      </header>
      <div className="review-columns">
        <ListPane className="review-column">
          <h4>Source files · {detail.files.length}</h4>
          <div ref={first}>
            <PathTree
              label="Source file tree"
              paths={detail.files.map(({ path }) => ({ path, kind: 'file' }))}
              selected={selected}
              onSelect={setSelected}
            />
          </div>
        </ListPane>
        <section className="review-column review-contents">
          <h4>File contents</h4>
          <div role="region" aria-label="Source file contents" tabIndex={0} key={selected}>
            {!files && <WaitingCard>Loading source files…</WaitingCard>}
            {shown && <FileContents file={shown} />}
          </div>
        </section>
        <section className="review-column">
          <Destinations plan={plan} />
        </section>
      </div>
      <footer>
        {plan.installable ? (
          <>
            <CheckBox
              checked={review.hasReviewed}
              waiting={!files || isSaving}
              onChange={installation.setReviewed}
            >
              I have reviewed
            </CheckBox>
            <Button
              variant="primary"
              size="md"
              loading={isSaving}
              waiting={!files}
              disabled={
                !review.hasReviewed && 'Review the files first, and tick “I have reviewed”.'
              }
              onClick={() => void installation.install()}
            >
              Install Blueprint
            </Button>
          </>
        ) : (
          <p>Resolve the conflicts above, then review destinations again.</p>
        )}
      </footer>
    </div>
  )
}

/**
 * An empty list yields false, which React leaves out, so no heading with a zero appears.
 */
const Remarks = ({ title, texts }: { title: string; texts: readonly string[] }) =>
  texts.length > 0 && (
    <div className="review-remarks">
      <h4>
        {title} ({texts.length})
      </h4>
      <ul>
        {texts.map((text) => (
          <li key={text}>{text}</li>
        ))}
      </ul>
    </div>
  )

/**
 * What is not text is drawn as an image from its imageUrl. Checking the kind also lets TypeScript
 * know which of the two fields is there.
 */
const FileContents = ({ file }: { file: ReviewedFile }) => (
  <>
    <code>
      <ExactText isName text={file.path} />
    </code>
    {file.kind === 'text' ? (
      <pre>
        <ExactText text={file.text} />
      </pre>
    ) : (
      <img src={file.imageUrl} alt={`Contents of ${file.path}`} />
    )}
  </>
)

/**
 * Brings the plan's lists into the one form that PathTree takes. Their order does not matter,
 * since buildTree sorts, and a folder that is listed by itself as well as through its files
 * becomes one entry. A created folder "team/brief", its document "team/brief/a.md" and a skipped
 * "team/brief/b.md" give one folder with two files.
 */
function destinationsOf({ created, skipped }: InstallationPlan): TreePath[] {
  // The const assertion keeps the kind as the literal "file"; as a plain string it would not fit
  // TreePath.
  const file = ({ virtual_path: path }: { virtual_path: string }) => ({
    path,
    kind: 'file' as const,
  })
  // Created entries carry their path as virtual_path, skipped ones as path. Skipped entries of any
  // kind but "folder" are drawn as files.
  return [
    ...created.folders.map(({ virtual_path: path }) => ({ path, kind: 'folder' as const })),
    ...created.documents.map(file),
    ...created.file_pointers.map(file),
    ...skipped.map(({ kind, path }) => ({
      path,
      kind: kind === 'folder' ? ('folder' as const) : ('file' as const),
    })),
  ]
}

function Destinations({ plan }: { plan: InstallationPlan }) {
  // The line under the heading counts created documents and file pointers but no created folders,
  // while its skip count takes in each skipped entry, folders included. Image links are not part
  // of the tree and are only counted below it.
  const { created, image_links, installed_skills, required_anchors, skipped } = plan
  // Looked up by the full path of a row. A skipped "team/brief/a.md" marks that row alone, not the
  // folders above it, unless they are skipped themselves.
  const isSkipped = new Set(skipped.map(({ path }) => path))
  // Adds up the places and not the entries: counts of 2 and 3 give 5. An empty list gives 0, and
  // the sentence is left out.
  const substitutions = plan.substitutions.reduce((sum, { count }) => sum + count, 0)
  return (
    <>
      <h4>Destination tree</h4>
      <p>
        Create: {created.documents.length + created.file_pointers.length} files · Skip:{' '}
        {skipped.length}
      </p>
      <PathTree
        label="Destination tree"
        paths={destinationsOf(plan)}
        markOf={(path) => (isSkipped.has(path) ? 'Skip' : undefined)}
      />
      {installed_skills.length > 0 && (
        <ul className="skill-destinations" aria-label="Skill folder destinations">
          {installed_skills.map(({ package_path, path }) => (
            <li key={package_path}>
              <ExactText isName text={package_path} /> →{' '}
              <ExactText isName text={formatLoomwellPathForDisplay(path)} />
            </li>
          ))}
        </ul>
      )}
      {required_anchors.length > 0 && (
        <p>
          Uses existing folders:{' '}
          <ExactText isName text={required_anchors.map(formatLoomwellPathForDisplay).join(', ')} />
        </p>
      )}
      {substitutions > 0 && <p>{substitutions} document path substitution(s) will be applied.</p>}
      {image_links.length > 0 && <p>{image_links.length} image link(s) will be created.</p>}
    </>
  )
}
