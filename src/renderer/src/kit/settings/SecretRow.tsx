import { SECRET_INPUT } from '../controls/SecretField'
import { FieldRow, type FieldRowProps } from './FieldRow'

/**
 * A `SecretField` among the rows of a section. The placeholder says whether one is stored: "Saved on server. Enter a
 * new key to rotate it." While it is being sent it is `readOnly`: unlike with `disabled`, the focus stays.
 */
export const SecretRow = (props: FieldRowProps) => <FieldRow {...props} {...SECRET_INPUT} />
