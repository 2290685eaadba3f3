import { Refusal } from '../domain/Refusal';

const ADDRESS = /^[\p{L}\p{N}.!#$%&'*+/=?^_`{|}~-]{1,64}@[\p{L}\p{N}-]+(\.[\p{L}\p{N}-]+)*$/u;

/** Names the first one that is no address, since a list of them may be long. */
export function requireAddresses(addresses: string[]): void {
  const wrong = addresses.find((address) => !ADDRESS.test(address));
  if (wrong === undefined) return;
  const code = 'err.server.mail.address_invalid';
  throw new Refusal(400, code, `邮箱地址格式有误：${wrong}`, `This is not an e-mail address: ${wrong}`);
}

export function isSameAddress(a: string, b: string): boolean {
  return a.toLowerCase() === b.toLowerCase();
}

/** Each address once, in any letter case, and without those to leave out. */
export function distinctAddresses(addresses: string[], except: string[] = []): string[] {
  const seen = new Set(except.map((address) => address.toLowerCase()));
  return addresses.filter((address) => {
    const isNew = !seen.has(address.toLowerCase());
    seen.add(address.toLowerCase());
    return isNew;
  });
}

export function localPartOf(address: string): string {
  return address.split('@', 1)[0] ?? '';
}
