import { CHANNEL_TYPE_GROUP, CHANNEL_TYPE_PERSON, CHANNEL_TYPE_THREAD } from '@/imClient/channelIds';
import { hasDates, toggled } from '../../filters/filterRules';
import {
  defaultGlobalSearchFilters,
  type FileTypeCategory,
  type GlobalSearchFilters,
  type GlobalSearchTab,
  type SearchChannelOption,
} from '../../service/searchRecords';

const KB = 1024;
/** Beyond any file, and in bytes still a number that the service takes. */
const MAX_KILOBYTES = 99_999_999_999;

/** The service knows only extensions, so which file types they came from is kept beside the filters. */
export interface FilterChoice {
  filters: GlobalSearchFilters;
  fileTypeCategoryKeys: string[];
}

export const CHAT_TYPES = {
  channelTypeDm: [CHANNEL_TYPE_PERSON],
  channelTypeGroup: [CHANNEL_TYPE_GROUP, CHANNEL_TYPE_THREAD],
};

export function noFilters(): FilterChoice {
  return { filters: defaultGlobalSearchFilters(), fileTypeCategoryKeys: [] };
}

export function conversationKey({ channelType, channelId }: SearchChannelOption): string {
  return `${channelType}:${channelId}`;
}

export function holdsChatType({ channelTypes }: GlobalSearchFilters, types: number[]): boolean {
  return types.some((type) => channelTypes.includes(type));
}

function hasSizes({ fileSizeMin = 0, fileSizeMax = 0 }: GlobalSearchFilters): boolean {
  return fileSizeMin > 0 || fileSizeMax > 0;
}

export function hasGlobalSearchCriteria(tab: GlobalSearchTab, keyword: string, filters: GlobalSearchFilters): boolean {
  const { senderUids, memberUids, channels, channelTypes, contentTypes, fileExts } = filters;
  const lists = [senderUids, memberUids, channels, channelTypes, tab === 'messages' ? contentTypes : fileExts];
  return (
    keyword.trim() !== '' ||
    lists.some((list) => list.length > 0) ||
    filters.sort !== 'time_desc' ||
    hasDates(filters) ||
    (tab === 'files' && hasSizes(filters))
  );
}

/** As the user sees them: a file type or a kind of chat is one value, whatever it stands for. */
export function selectedGlobalSearchFilterValueCount({ filters, fileTypeCategoryKeys }: FilterChoice): number {
  const { senderUids, memberUids, channels, contentTypes, fileExts } = filters;
  const switches = [
    ...Object.values(CHAT_TYPES).map((types) => holdsChatType(filters, types)),
    hasSizes(filters),
    filters.sort !== 'time_desc',
    hasDates(filters),
  ];
  const fileTypes = fileTypeCategoryKeys.length > 0 ? fileTypeCategoryKeys : fileExts;
  return [senderUids, memberUids, channels, contentTypes, fileTypes, switches.filter(Boolean)].flat().length;
}

export function withChatTypeToggled(held: number[], types: number[]): number[] {
  const holdsAll = types.every((type) => held.includes(type));
  return holdsAll ? held.filter((type) => !types.includes(type)) : [...new Set([...held, ...types])];
}

/** The extensions are worked out anew, since one may belong to several types. */
export function withFileTypeToggled(choice: FilterChoice, key: string, categories: FileTypeCategory[]): FilterChoice {
  const fileTypeCategoryKeys = toggled(choice.fileTypeCategoryKeys, key);
  const extensions = categories.flatMap((each) => (fileTypeCategoryKeys.includes(each.key) ? each.exts : []));
  const fileExts = [...new Set(extensions.map((extension) => extension.toLowerCase()))];
  return { filters: { ...choice.filters, fileExts }, fileTypeCategoryKeys };
}

/** Only a number above 0 sets a bound. */
export function bytesOf(kilobytes = 0): number | undefined {
  return kilobytes > 0 ? Math.min(kilobytes, MAX_KILOBYTES) * KB : undefined;
}

export function kilobytesOf(bytes: number | undefined): number | undefined {
  return bytes && Math.round(bytes / KB);
}
