import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { RequestScope } from '../../client/marketRequest';
import type { SkillInput } from '../../client/skillApi';
import { uploadIcon } from '../../client/upload';
import type { ChosenVisibility } from '../../parts/VisibilityField';
import type { Skill } from '../../records/skills';
import type { Visibility } from '../../records/vocabulary';
import { TagFieldVM } from './TagFieldVM';

export const MAX_DISPLAY_NAME = 20;

/** The fields that a person fills in about a skill. What the package itself says comes beside them. */
export class SkillDraft extends ProviderListener {
  displayName: string;
  categoryId: string;
  visibility: Visibility;
  readonly tags: TagFieldVM;
  /** A cropped picture, which is stored with the next save. */
  icon?: { image: Blob; preview: string };

  readonly #stored: Skill | undefined;

  constructor(stored?: Skill) {
    super();
    this.#stored = stored;
    this.displayName = stored?.displayName ?? '';
    this.categoryId = this.storedCategoryId;
    this.visibility = stored?.visibility ?? 'private';
    this.tags = new TagFieldVM(stored?.tags);
    this.tags.addListener(() => this.notifyListener());
  }

  override didUnMount(): void {
    this.tags.didUnMount();
    this.#releaseIcon();
  }

  get storedCategoryId(): string {
    return this.#stored?.categoryId ?? '';
  }

  get iconAddress(): string {
    return this.icon?.preview ?? this.#stored?.iconUrl ?? '';
  }

  /** The audience alone is quickly chosen again, so it doesn't count. */
  get isChanged(): boolean {
    const isSame = this.displayName === (this.#stored?.displayName ?? '') && this.categoryId === this.storedCategoryId;
    return !isSame || this.icon !== undefined || this.tags.isChanged;
  }

  edit(change: { displayName?: string; categoryId?: string; visibility?: ChosenVisibility }): void {
    Object.assign(this, change);
    this.notifyListener();
  }

  /** What was typed. A cropped picture is too large to be stored. */
  get texts() {
    const { displayName, categoryId, visibility, tags } = this;
    return { displayName, categoryId, visibility, tags: tags.tagsToSave };
  }

  restore({ tags, ...fields }: SkillDraft['texts']): void {
    this.tags.replace(tags);
    Object.assign(this, fields);
  }

  readonly setIcon = (image: Blob): void => {
    this.#releaseIcon();
    this.icon = { image, preview: URL.createObjectURL(image) };
    this.notifyListener();
  };

  #releaseIcon(): void {
    if (this.icon) URL.revokeObjectURL(this.icon.preview);
    this.icon = undefined;
  }

  /** Stores a new icon first. Without one the stored icon stays. */
  async toInput(scope: RequestScope): Promise<SkillInput> {
    const { displayName, categoryId, visibility } = this;
    const tags = this.tags.tagsToSave;
    const iconUrl = this.icon && (await uploadIcon(this.icon.image, scope));
    return { displayName, categoryId, visibility, tags, ...(iconUrl !== undefined && { iconUrl }) };
  }
}
