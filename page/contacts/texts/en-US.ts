/*
 * The contacts texts in English, type-checked against the shape of the Chinese ones.
 */
import type { Translation } from '@/framework/text/textTree';
import type zhCN from './zh-CN';

export default {
  'empty.members': 'This organization has no members yet',
  'page.loadFailed': 'Couldn’t load the contacts',
  'page.title': 'Contacts',
  'role.1': 'Admin',
  'role.2': 'Owner',
} satisfies Translation<typeof zhCN>;
