// Each check answers the first thing that is wrong with a form, as the text to show, or nothing.
import { loginT } from './texts/loginT';

const MIN_PASSWORD_LENGTH = 6;

export const emptyLoginForm = () => ({
  username: '',
  password: '',
  registerEmail: '',
  registerEmailCode: '',
  registerEmailName: '',
  registerEmailPassword: '',
  registerEmailConfirmPassword: '',
  forgetEmail: '',
  forgetCode: '',
  forgetNewPassword: '',
  forgetConfirmPassword: '',
});

/** What has been typed into the page's three forms. */
export type LoginForm = ReturnType<typeof emptyLoginForm>;

export function isValidEmail(text: string): boolean {
  const domain = /^[^\s@]+@([^\s@]+)$/.exec(text)?.[1] ?? '';
  return domain.slice(1, -1).includes('.');
}

/** An e-mail address without the blanks that pasting leaves around it. A user name stays as it was typed. */
export function trimEmail(text: string): string {
  const trimmed = text.trim();
  return isValidEmail(trimmed) ? trimmed : text;
}

/** Only the length counts: a weak password is rated, never refused. */
export function validatePassword(password: string): string | undefined {
  if (!password) return loginT('password.required');
  if (password.length >= MIN_PASSWORD_LENGTH) return undefined;
  return loginT('password.lengthMin', { values: { count: MIN_PASSWORD_LENGTH } });
}

export function checkAccountForm(form: LoginForm): string | undefined {
  if (!form.username) return loginT('validation.usernameRequired');
  return form.password ? undefined : loginT('validation.passwordRequired');
}

export function checkRegisterForm(form: LoginForm): string | undefined {
  if (!isValidEmail(form.registerEmail)) return loginT('validation.emailInvalid');
  if (!form.registerEmailCode) return loginT('validation.emailCodeRequired');
  if (!form.registerEmailName) return loginT('validation.nicknameRequired');
  return checkNewPassword(form.registerEmailPassword, form.registerEmailConfirmPassword);
}

export function checkResetForm(form: LoginForm): string | undefined {
  if (!isValidEmail(form.forgetEmail)) return loginT('validation.emailInvalid');
  if (!form.forgetCode) return loginT('validation.codeRequired');
  return checkNewPassword(form.forgetNewPassword, form.forgetConfirmPassword);
}

function checkNewPassword(password: string, confirmation: string): string | undefined {
  return validatePassword(password) ?? (password === confirmation ? undefined : loginT('validation.passwordMismatch'));
}
