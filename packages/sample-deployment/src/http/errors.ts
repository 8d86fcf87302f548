interface ErrorDetails {
  /** A stable name of the failure; without it the status alone speaks. */
  code?: string
  details?: unknown
}

/** A refusal that reaches the caller as an HTTP answer. */
export class ApiError extends Error {
  override readonly name = 'ApiError'

  constructor(
    readonly status: number,
    message: string,
    private readonly extra: ErrorDetails = {},
  ) {
    super(message)
  }

  body(): Record<string, unknown> {
    const { code, details } = this.extra
    if (!code) return { detail: this.message }
    return { code, message: this.message, ...(details === undefined ? {} : { details }) }
  }
}

interface Complaint {
  path: readonly PropertyKey[]
  message: string
  code?: string
}

/** What a request holds that its contract does not allow, entry by entry. */
export class InvalidRequest extends ApiError {
  constructor(
    private readonly place: 'body' | 'query' | 'header',
    private readonly complaints: readonly Complaint[],
  ) {
    super(422, complaints.map((each) => `${each.path.join('.')}: ${each.message}`).join('; '))
  }

  override body(): Record<string, unknown> {
    return {
      detail: this.complaints.map(({ path, message, code }) => ({
        loc: [this.place, ...path.map(String)],
        msg: message,
        type: code ?? 'value_error',
      })),
    }
  }
}

export const notFound = (message = 'Not found'): ApiError => new ApiError(404, message)
export const forbidden = (message: string): ApiError => new ApiError(403, message)
export const conflict = (message: string, extra?: ErrorDetails): ApiError =>
  new ApiError(409, message, extra)
/** A value that has the right shape and is still not acceptable. */
export const invalid = (field: string, message: string): ApiError =>
  new InvalidRequest('body', [{ path: [field], message: `Value error, ${message}` }])
