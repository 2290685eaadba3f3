import { createCipheriv, createHash, createHmac, randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';
import type { Service } from '../service';
import { table } from '../store/table';

const deriveKey = promisify<string, string, number, Buffer>(scrypt);
const KEY_BYTES = 32;

const keys = table<string>('keys');

/** 32 hexadecimal digits that nobody can guess. */
export function randomId(): string {
  return randomBytes(16).toString('hex');
}

export function sha256(data: string | Uint8Array): string {
  return createHash('sha256').update(data).digest('hex');
}

export function isSameSecret(a: string, b: string): boolean {
  return timingSafeEqual(Buffer.from(sha256(a)), Buffer.from(sha256(b)));
}

export async function hashPassword(password: string, salt = randomId()): Promise<string> {
  return `${salt}:${(await deriveKey(password, salt, KEY_BYTES)).toString('hex')}`;
}

/** Takes as long without a hash as with one, so the time does not tell whether an account exists. */
export async function matchesPassword(password: string, hash = ''): Promise<boolean> {
  return isSameSecret(await hashPassword(password, hash.split(':')[0]), hash);
}

/** Signs with a key that this installation makes for itself at first use. */
export function sign(service: Service, ...values: (string | number)[]): string {
  const key = keys(service).get('signing') ?? randomId();
  keys(service).set('signing', key);
  return createHmac('sha256', key).update(JSON.stringify(values)).digest('hex');
}

/** Encrypts with a key of this installation, so that no saved file holds the text in the clear. */
export function seal(service: Service, text: string): string {
  const nonce = randomBytes(12);
  const cipher = createCipheriv('aes-256-gcm', Buffer.from(sign(service, 'sealing key'), 'hex'), nonce);
  return Buffer.concat([nonce, cipher.update(text), cipher.final(), cipher.getAuthTag()]).toString('base64');
}
