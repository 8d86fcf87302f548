/*
 * Holds the table of administration sections and picks those that a person may open. `GROUPS`
 * feeds the sidebar and `HIDDEN` adds sections that are reached from elsewhere; both pass through
 * the same filter in `sectionsFor`. Each entry carries its own rule, in one of two forms:
 * `isForAdministrators` counts when rights come from the role, `needs` when they come from
 * capabilities. Panels are imported only when `load` is called, so the table can be read without
 * pulling in their code. The filter decides only what is offered here.
 */
import {
  Blocks,
  Bug,
  Cable,
  ChartColumn,
  DoorOpen,
  Folder,
  Globe,
  KeyRound,
  Mail,
  Palette,
  ReceiptText,
  Scale,
  ScrollText,
  Server,
  Sparkles,
  UserRoundPlus,
  UserRoundSearch,
  UsersRound,
} from 'lucide-react'
import type { AdministrationRights } from '@renderer/features/access'
import type { SectionGroup, SettingsSection } from '@renderer/kit/settings/sections'

/**
 * The two access fields are alternatives, not a sum: only one of them is looked at, depending on
 * `rights.isByRole`. A section meant for both modes has to set both; with neither it is offered to
 * nobody.
 */
export interface AdministrationSection extends SettingsSection {
  /** Without access management administrators have this section, whatever it needs. */
  isForAdministrators?: boolean
  /** Under access management: the capabilities that it takes, or the right to see who may do what. Absent: nobody has it. */
  needs?: readonly string[] | 'access'
  /** Its neighbour in the sidebar, where it has no entry of its own. */
  partOf?: string
  /** It takes the whole sheet, and scrolls by itself. */
  isFull?: boolean
  /** It waits until everybody knows what became of an earlier change of access. */
  changesAccess?: boolean
}

/** A section is offered once it has a panel to load. */
type Entry = Omit<AdministrationSection, 'load'> & Partial<Pick<AdministrationSection, 'load'>>

/**
 * The order here is the order on screen: neither groups nor entries are sorted later.
 */
const GROUPS: readonly { label: string; entries: readonly Entry[] }[] = [
  {
    label: 'User Management',
    entries: [
      {
        id: 'users',
        label: 'Users',
        caption: 'Users and invites',
        icon: UsersRound,
        // No `needs`, so this section is gone once rights come from capabilities; `safe-users`
        // below is set up the other way round and appears only then.
        load: async () => (await import('./users/UsersPanel')).UsersPanel,
        isForAdministrators: true,
      },
      {
        id: 'safe-users',
        changesAccess: true,
        label: 'Accounts',
        caption: 'Lifecycle and passwords',
        icon: UsersRound,
        // Waits for earlier access changes through `changesAccess`, as the Roles and Spaces
        // sections do.
        load: async () => (await import('./access/accounts/AccountsPanel')).AccountsPanel,
        needs: ['manage_users'],
      },
      {
        id: 'invitations',
        label: 'Invitations',
        caption: 'Invite people',
        icon: UserRoundPlus,
        load: async () => (await import('./invitations/InvitationsPanel')).InvitationsPanel,
        needs: ['manage_invitations'],
      },
      {
        id: 'email',
        label: 'Email',
        caption: 'Email Provider',
        icon: Mail,
        // Sets both rules, so it is offered in either mode: to administrators by role, or to
        // holders of `manage_email`.
        load: async () => (await import('./email/EmailPanel')).EmailPanel,
        isForAdministrators: true,
        needs: ['manage_email'],
      },
      {
        id: 'registration',
        label: 'Registration',
        caption: 'Sign-up access',
        icon: DoorOpen,
        load: async () => (await import('./registration/RegistrationPanel')).RegistrationPanel,
        isForAdministrators: true,
        needs: ['manage_registration'],
      },
    ],
  },
  {
    label: 'Admin',
    entries: [
      {
        id: 'workspace-apps',
        label: 'Workspace Apps',
        caption: 'Installed integrations',
        icon: Blocks,
        load: async () => (await import('./applications/ApplicationsPanel')).ApplicationsPanel,
        isForAdministrators: true,
        needs: ['manage_workspace_apps'],
      },
      {
        id: 'web-search',
        label: 'Web Search',
        caption: 'Search providers',
        icon: Globe,
        load: async () => (await import('./search/WebSearchPanel')).WebSearchPanel,
        isForAdministrators: true,
        needs: ['manage_search'],
      },
      {
        id: 'branding',
        label: 'Branding',
        caption: 'Name and logo',
        icon: Palette,
        load: async () => (await import('./branding/BrandingPanel')).BrandingPanel,
        isForAdministrators: true,
        needs: ['manage_branding'],
      },
      {
        id: 'error-reporting',
        label: 'Error Reporting',
        caption: 'Sentry / Bugsink',
        icon: Bug,
        // Shares its capability with Workspace Apps: whoever is granted one section by capability
        // gets the other as well.
        load: async () =>
          (await import('./errorReporting/ErrorReportingPanel')).ErrorReportingPanel,
        isForAdministrators: true,
        needs: ['manage_workspace_apps'],
      },
    ],
  },
  {
    label: 'AI Providers',
    entries: [
      {
        id: 'ai-general',
        label: 'General',
        caption: 'Provider and model',
        icon: Sparkles,
        load: async () => (await import('./aiProviders/general/GeneralPanel')).GeneralPanel,
        isForAdministrators: true,
        needs: ['manage_ai_providers'],
      },
      {
        id: 'ai-providers-list',
        label: 'Providers',
        caption: 'Configure and manage',
        icon: Server,
        load: async () => (await import('./aiProviders/providers/ProvidersPanel')).ProvidersPanel,
        isForAdministrators: true,
        needs: ['manage_ai_providers'],
      },
      {
        id: 'token-usage',
        label: 'Token Usage',
        caption: 'Per-user model usage',
        icon: ChartColumn,
        load: async () => (await import('./usage/tokens/TokenUsagePanel')).TokenUsagePanel,
        isForAdministrators: true,
        needs: ['view_usage'],
      },
      {
        id: 'billable-turns',
        label: 'Billable Turns',
        caption: 'Successful turns',
        icon: ReceiptText,
        // Goes with Token Usage under `view_usage`; neither can be granted alone.
        load: async () => (await import('./usage/turns/BillableTurnsPanel')).BillableTurnsPanel,
        isForAdministrators: true,
        needs: ['view_usage'],
      },
    ],
  },
  {
    label: 'Access',
    entries: [
      {
        id: 'access-roles',
        isFull: true,
        changesAccess: true,
        label: 'Roles',
        caption: 'Capabilities and members',
        icon: KeyRound,
        // `'access'` is a plain string, not a list with one capability: it asks for
        // `rights.mayOpenAccess`. Somebody who manages a Space can so reach this section without
        // holding a single capability.
        load: async () => (await import('./access/roles/RolesPanel')).RolesPanel,
        needs: 'access',
      },
      {
        id: 'access-spaces',
        isFull: true,
        changesAccess: true,
        label: 'Spaces',
        caption: 'Direct and Role access',
        icon: Folder,
        load: async () => (await import('./access/spaces/SpacesPanel')).SpacesPanel,
        needs: 'access',
      },
    ],
  },
  {
    label: 'Review',
    entries: [
      {
        id: 'security-log',
        label: 'Security Log',
        caption: 'Review access events',
        icon: ScrollText,
        load: async () => (await import('./access/securityLog/SecurityLogPanel')).SecurityLogPanel,
        needs: ['view_security_log'],
      },
      {
        id: 'mcp-connection-log',
        label: 'MCP connection log',
        caption: 'Connection history',
        icon: Cable,
        // Follows the same capability as the Security Log, so a reader of one log is offered both.
        load: async () => (await import('./connectionLog/ConnectionLogPanel')).ConnectionLogPanel,
        needs: ['view_security_log'],
      },
      {
        id: 'company-rules',
        label: 'Company rules',
        caption: 'Deployment Auto Review rules',
        icon: Scale,
        // Comes from the settings feature rather than a folder beside this one. User rules import
        // the same module and pick another export, but each has its own capability.
        load: async () => (await import('@renderer/features/settings')).CompanyRulesPanel,
        needs: ['manage_company_rules'],
      },
      {
        id: 'user-rules',
        label: 'User rules',
        caption: 'Inspect personal rules',
        icon: UserRoundSearch,
        load: async () => (await import('@renderer/features/settings')).UserRulesPanel,
        needs: ['view_user_rules'],
      },
    ],
  },
]

/** Other sections lead to these; they have no entry in the sidebar. */
const HIDDEN: readonly Entry[] = [
  {
    id: 'access-people',
    label: 'People',
    caption: 'What somebody may do',
    icon: UserRoundSearch,
    // Takes the capability `view_access` itself, which is narrower than `'access'`: managing a
    // Space opens Roles and Spaces, but not this section.
    load: async () => (await import('./access/people/PeoplePanel')).PeoplePanel,
    needs: ['view_access'],
  },
  {
    id: 'oauth-google',
    label: 'Google SSO',
    caption: 'OAuth client',
    icon: Blocks,
    // Both capabilities are required, not either one. Since `manage_workspace_apps` is among them,
    // whoever is offered this section also has the `workspace-apps` entry that `partOf` points to.
    load: async () => (await import('./oauthClients/GoogleClientPanel')).GoogleClientPanel,
    isForAdministrators: true,
    needs: ['manage_registration', 'manage_workspace_apps'],
    partOf: 'workspace-apps',
  },
  {
    id: 'oauth-microsoft',
    label: 'Microsoft Entra ID',
    caption: 'OAuth client',
    icon: Blocks,
    load: async () => (await import('./oauthClients/MicrosoftClientPanel')).MicrosoftClientPanel,
    isForAdministrators: true,
    needs: ['manage_registration', 'manage_workspace_apps'],
    partOf: 'workspace-apps',
  },
]

/**
 * Also narrows the type: after this check `load` is known to exist, so it has to run before
 * `isOfferedTo`, which takes full sections.
 */
const hasPanel = (entry: Entry): entry is AdministrationSection => entry.load !== undefined

/**
 * Takes the rights first and returns the test for a single section, ready to be handed to
 * `filter`.
 */
const isOfferedTo =
  (rights: AdministrationRights) =>
  ({ isForAdministrators = false, needs }: AdministrationSection): boolean => {
    // Returns in either case, so `needs` is never consulted for rights by role.
    if (rights.isByRole) return isForAdministrators && rights.mayOpen
    // Each listed capability must be held. A missing `needs` gives false, but an empty list would
    // give true, because `every` holds for no items: leave the field out to offer a section to
    // nobody. `rights.has` is passed as a bare function, so it must work without its `this`.
    return needs === 'access' ? rights.mayOpenAccess : (needs?.every(rights.has) ?? false)
  }

/**
 * Both lists come from one filtering, so what the sidebar shows is always contained in `all`.
 */
export interface OfferedSections {
  /** As the sidebar shows them. */
  groups: readonly SectionGroup<AdministrationSection>[]
  /** With those that have no entry there. */
  all: readonly AdministrationSection[]
}

export function sectionsFor(rights: AdministrationRights): OfferedSections {
  // Used for groups and hidden entries alike, so that having no sidebar entry doesn't loosen the
  // rule for a section.
  const offered = (entries: readonly Entry[]) =>
    entries.filter(hasPanel).filter(isOfferedTo(rights))
  // Groups left without sections are dropped, so no label stands over nothing. With only
  // `view_security_log` and no right to open access, four groups fall away and Review stays with
  // its two logs.
  const groups = GROUPS.map(({ label, entries }) => ({ label, sections: offered(entries) })).filter(
    ({ sections }) => sections.length > 0,
  )
  // Sidebar sections come first, in their order on screen, and hidden ones last; taking the first
  // of `all` therefore gives a visible section whenever there is one.
  return { groups, all: [...groups.flatMap(({ sections }) => sections), ...offered(HIDDEN)] }
}
