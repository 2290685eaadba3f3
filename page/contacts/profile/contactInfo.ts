const MAX_SHOWN_EMAIL_LENGTH = 100;

/** "empty": the user has left the field blank. A field that the service doesn't share has no value at all. */
export type ContactValue = { kind: 'empty' } | { kind: 'value'; value: string };

export interface ProfileContactInfo {
  phone?: ContactValue;
  email?: ContactValue;
}

const isPhone = (text: string) => /^\+?\d[\d()\s-]{0,31}$/.test(text);

const isEmail = (text: string) => /^[^@\s]+@[^@\s]+$/.test(text);

export function getProfileContactInfo(profile: Record<string, unknown>): ProfileContactInfo {
  return { phone: contactValue(profile.phone, isPhone), email: contactValue(profile.email, isEmail) };
}

export function truncateContactEmail(email: string): string {
  return email.length > MAX_SHOWN_EMAIL_LENGTH ? `${email.slice(0, MAX_SHOWN_EMAIL_LENGTH - 1)}…` : email;
}

function contactValue(value: unknown, isValid: (text: string) => boolean): ContactValue | undefined {
  if (value === '') return { kind: 'empty' };
  return typeof value === 'string' && value === value.trim() && isValid(value) ? { kind: 'value', value } : undefined;
}
