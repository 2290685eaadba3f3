const MAX_SHOWN_EMAIL_LENGTH = 100;
const COUNTRY_CODE_FIELDS = ['phone_country_code', 'phone_code', 'country_code', 'area_code'];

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

/** The number as people of the same country dial it. Without a code in the profile, China's is recognised. */
export function phoneWithoutCountryCode(phone: string, profile: Record<string, unknown>): string {
  const code = readCountryCode(profile);
  const local = code ? phone.replace(new RegExp(`^\\+?${code}(?:[ -]+|(?=\\d))`), '') : phone;
  return (local === phone ? phone.replace(/^\+?86(?:[ -]+|(?=1\d{10}$))/, '') : local).trim();
}

function readCountryCode(profile: Record<string, unknown>): string | undefined {
  return COUNTRY_CODE_FIELDS.map((field) => profile[field])
    .filter((value) => typeof value === 'string' || (typeof value === 'number' && value > 0))
    .map((value) => /^\+?(\d{1,4})$/.exec(String(value))?.[1])
    .find(Boolean);
}

export function truncateContactEmail(email: string): string {
  return email.length > MAX_SHOWN_EMAIL_LENGTH ? `${email.slice(0, MAX_SHOWN_EMAIL_LENGTH - 1)}…` : email;
}

function contactValue(value: unknown, isValid: (text: string) => boolean): ContactValue | undefined {
  if (value === '') return { kind: 'empty' };
  return typeof value === 'string' && value === value.trim() && isValid(value) ? { kind: 'value', value } : undefined;
}
