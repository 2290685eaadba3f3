/*
 * Supplies the English texts of the market's menu, sidebar and failures as one tree, checked at
 * compile time against the shape of the Chinese one. The Chinese module is imported as a type
 * only, so it adds nothing at run time.
 */
import type { Translation } from '@/framework/text/textTree';
import type zhCN from './zh-CN';

/**
 * Keys must match zh-CN to the letter: `errors.notFound` and `list.error.notfound` differ in case
 * and are separate entries. `satisfies` checks the tree without changing its inferred type.
 */
export default {
  menu: {
    title: 'Markets',
  },
  sidebar: {
    header: 'Markets',
    brandGlyph: 'M',
    tagline: 'Make capabilities discoverable and usable',
    footnote: 'Assets here are discoverable, publishable, and referenceable.',
    mcp: 'MCP',
    skills: 'Skills',
    experts: 'Experts',
    expertsBadge: 'Skein',
    mine: 'My publications',
    review: 'Publication management',
  },
  errors: {
    nameTaken: 'This name is already taken',
    forbidden: 'You are not allowed to modify this MCP',
    notFound: 'MCP not found or has been removed',
    invalidRequest: 'Request payload is invalid',
    unauthorized: 'Session expired, please sign in again',
    internal: 'Server is busy, please try again later',
  },
  list: {
    error: {
      auth: 'Your session expired. Sign in and try again.',
      forbidden: 'You do not have permission to access the MCP marketplace.',
      network: 'Network connection failed. Check your connection and retry.',
      server: 'The service is temporarily unavailable. Try again later.',
      notfound: 'The content no longer exists or has been removed.',
      unknown: 'Failed to load. Try again later.',
    },
  },
} satisfies Translation<typeof zhCN>;
