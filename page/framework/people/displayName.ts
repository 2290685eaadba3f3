/** What the name rules read of a user record or of a channel's `orgData`, whose fields come from the service. */
export interface NameFields {
  name?: unknown;
  remark?: unknown;
  real_name?: unknown;
  realname_verified?: unknown;
}

const text = (value: unknown) => (typeof value === 'string' && value.trim() !== '' ? value : '');

export function isRealnameVerified(record: Pick<NameFields, 'realname_verified'> | null | undefined): boolean {
  return record?.realname_verified === 1 || record?.realname_verified === true;
}

/** The viewer's remark, else the verified real name, else the account's name; empty when there is none. */
export function displayName(record: NameFields | null | undefined): string {
  return text(record?.remark) || verifiedName(record) || text(record?.name);
}

export function verifiedName(record: NameFields | null | undefined): string {
  return isRealnameVerified(record) ? text(record?.real_name) : '';
}

/** A group member's nickname in that group, else the name of the person. */
export function subscriberDisplayName(
  member: { name?: string; remark?: string; orgData?: NameFields } | null | undefined,
): string {
  return text(member?.remark) || displayName(member?.orgData) || text(member?.name);
}
