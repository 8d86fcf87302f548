import { formQuery, type Args } from '@shared/loomwellProtocol'
import { nonEmptyText } from '@shared/loomwellProtocol/commands'

type TokenUsageQuery = Args<'period' | 'userId' | 'sortBy' | 'sortOrder'>

/** Where the report of used tokens is read, by the members that are given. */
export const tokenUsagePath = ({ period, userId, sortBy, sortOrder }: TokenUsageQuery): string =>
  '/admin/token-usage' +
  formQuery({
    period: nonEmptyText(period),
    user_id: nonEmptyText(userId),
    sort_by: nonEmptyText(sortBy),
    sort_order: nonEmptyText(sortOrder),
  })
