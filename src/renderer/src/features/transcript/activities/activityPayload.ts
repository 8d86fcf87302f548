/**
 * One activity as the stream or a stored turn reports it. Nothing in it is checked yet; the names in
 * camel case are those of a `LiveActivity`, so that one can be read again.
 */
export interface ActivityPayload {
  activity?: unknown
  type?: unknown
  tool?: unknown
  message?: unknown
  action?: unknown
  count?: unknown
  path?: unknown
  filename?: unknown
  source_path?: unknown
  sourcePath?: unknown
  destination_path?: unknown
  destinationPath?: unknown
  command?: unknown
  command_detail?: unknown
  operation_id?: unknown
  operationId?: unknown
  call_id?: unknown
  entity_type?: unknown
  trash_entry_id?: unknown
  comparison_ref?: unknown
  mcp_server?: unknown
  mcp_tool?: unknown

  // Search and local operations
  state?: unknown
  searchState?: unknown
  localOperationState?: unknown
  localOperationId?: unknown
  proposal_id?: unknown
  localProposalId?: unknown
  localCallId?: unknown
  late_receipt?: unknown
  lateReceipt?: unknown

  // Calendar
  calendar_target?: unknown
  calendar_provider?: unknown
  calendar_change?: unknown

  // Notifications and connection requests
  notification_id?: unknown
  recipient_name?: unknown
  label?: unknown

  // Google documents and spreadsheets
  google_doc_id?: unknown
  google_doc_detail?: unknown
  spreadsheet_id?: unknown
  spreadsheet_title?: unknown
  sheet_detail?: unknown
}
