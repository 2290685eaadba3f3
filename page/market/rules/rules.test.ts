/*
 * Calls the market's rule functions with fixed inputs and compares what they return, mostly
 * through tables whose rows hold the arguments and the expected result. Messages about tags and
 * packages are compared in their English wording. Dates and counts are compared with what the same
 * formatters give, because their form depends on locale and time zone. The groups share no data,
 * and `resetApp` runs after each case.
 */
import { afterEach, describe, expect, it } from 'vitest';
import { resetApp } from '@/framework/testing/testApp';
import { isSafeAttachmentPath, jsonAttachment, rawAttachment } from './attachments';
import { getAvatarColor, getAvatarText, getSkillAvatarText } from './avatars';
import { goCanonicalJSON } from './canonicalJson';
import { formatCount, formatDate, formatFullDate, formatRecentOrDate, formatRelativeTime } from './formats';
import { parseFrontmatter, stripFrontmatter } from './frontmatter';
import { MAX_ZIP_SIZE, validateZipFile } from './packageFile';
import { resolveReviewRowState } from './rowActions';
import { isSecretKey, placeholderSecretMap, splitUserSupplied } from './secrets';
import { slugifyServerName } from './slug';
import { validateSkillTag, validateSkillTags } from './tags';
import { bumpPatch, isValidVersion, isVersionForward, nextPatch, versionErrorKey } from './versions';

afterEach(resetApp);

describe('versions', () => {
  // Parts are compared as numbers: 1.10.0 follows 1.2.3 because 10 > 2 decides at the second part,
  // though as text "10" sorts before "2". An empty or free-form current version sets no lower
  // bound.
  it.each([
    ['1.2.3', '1.2.3', true],
    ['1.2.3', '1.10.0', true],
    ['1.2.3', '1.2.2', false],
    ['1.2.3', '0.9.9', false],
    ['1.2.3', '1.2', false],
    ['', '0.0.1', true],
    ['2024-beta', '0.0.1', true],
  ])('after %s, %s is forward: %s', (current, next, forward) => {
    expect(isVersionForward(current, next)).toBe(forward);
  });

  it('lets a stored free-form label stay, but go nowhere', () => {
    const [invalid, lower] = ['skillMarket.plugin.versionFormatInvalid', 'skillMarket.plugin.versionMustNotDecrease'];
    // The third argument is the stored label. It excuses the format only, and the label then
    // passes here because it equals the current version.
    expect(versionErrorKey('beta', 'beta', 'beta')).toBeUndefined();
    expect(versionErrorKey('beta', 'beta')).toBe(invalid);
    // The stored label gets past the format check, but it is no number that could follow 1.2.3, so
    // the other message appears.
    expect(versionErrorKey('1.2.3', 'beta', 'beta')).toBe(lower);
    expect(versionErrorKey('1.2.3', 'v1.2.4')).toBe(invalid);
    expect(versionErrorKey('1.2.3', ' ')).toBeUndefined();
  });

  it('proposes the next patch', () => {
    // Parts are read as numbers, so 02 loses its zero. What doesn't have three numeric parts
    // starts at 1.0.0.
    expect(['1.2.9', '1.02.3', '1.2', '', undefined].map(nextPatch)).toEqual([
      '1.2.10',
      '1.2.4',
      '1.0.0',
      '1.0.0',
      '1.0.0',
    ]);
    expect(['1.2.9', '1.2'].map(bumpPatch)).toEqual(['1.2.10', '1.2']);
    // A part may have nine digits, and 999999999 + 1 has ten.
    expect(isValidVersion(nextPatch('1.2.999999999'))).toBe(false);
  });
});

describe('tags and packages', () => {
  const tooLong = 'Each tag can be up to 10 characters';
  const invalid = 'Tags support letters, numbers, spaces, and - _ . / # +';

  // Length is counted in code points after trimming: the ten rare characters take 20 UTF-16 units
  // and still fit. A plain space is allowed within a tag, a tab is not.
  it.each([
    ['C++', undefined],
    ['数据分析', undefined],
    [' #ops ', undefined],
    ['𠀀𠀁𠀂𠀃𠀄𠀅𠀆𠀇𠀈𠀉', undefined],
    ['', undefined],
    ['a,b', invalid],
    ['a\tb', invalid],
    ['🚀', invalid],
    ['abcdefghijk', tooLong],
  ])('judges the tag "%s"', (tag, problem) => {
    expect(validateSkillTag(tag)).toBe(problem);
  });

  it('judges a whole list, in which a stored tag may be too long', () => {
    // Eleven empty tags would also fail one by one, so the expected text shows that the number of
    // tags is checked first.
    const eleven = Array.from({ length: 11 }, () => '');
    expect(validateSkillTags(eleven)).toBe('Add up to 10 tags');
    // A blank tag is a fault in a list, while `validateSkillTag` alone lets it pass.
    expect(validateSkillTags(['a', ' '])).toBe(invalid);
    expect(validateSkillTags(['a', ' a '])).toBe('Tag already exists');
    expect(validateSkillTags(['abcdefghijk'])).toBe(tooLong);
    // Both sides are trimmed before they are compared, so the stored tag with a trailing space
    // still excuses the eleven letters.
    expect(validateSkillTags(['abcdefghijk'], ['abcdefghijk '])).toBeUndefined();
  });

  // The limit itself, 20,971,520 bytes, is still accepted. The ending is judged before the size
  // and in any case of letters.
  it.each([
    ['Skill.ZIP', 1024, undefined],
    ['a.skill', MAX_ZIP_SIZE, undefined],
    ['a.skill', MAX_ZIP_SIZE + 1, 'File exceeds 20MB'],
    ['a.tar.gz', 1, 'Invalid file format'],
  ])('judges the package %s of %i bytes', (name, size, problem) => {
    expect(validateZipFile({ name, size })).toBe(problem);
  });
});

describe('packages as stored', () => {
  it('writes JSON as the service does', () => {
    // An undefined member is left out of an object but becomes null in an array, where its place
    // must be kept.
    expect(goCanonicalJSON({ b: 1, a: undefined, 10: null, c: [2, '<x>', undefined] })).toBe(
      '{"10":null,"b":1,"c":[2,"\\u003cx\\u003e",null]}',
    );
    expect(goCanonicalJSON('\b\f\\b\n&\u2028')).toBe('"\\u0008\\u000c\\\\b\\n\\u0026\\u2028"');
    // `JSON.parse` makes "__proto__" an ordinary key, whereas an object literal would set the
    // prototype.
    expect(goCanonicalJSON(JSON.parse('{"__proto__":{"z":1}}'))).toBe('{"__proto__":{"z":1}}');
  });

  it('reads only raw files, and no broken JSON', () => {
    // Two entries share the path a.json, so the result tells which content type was read.
    const content = {
      attachments: [
        { path: 'a.json', content_type: 'storage' as const, raw_content: '1' },
        { path: 'a.json', content_type: 'raw' as const, raw_content: '{' },
        { path: 'pile.json', content_type: 'raw' as const, raw_content: `"e${'\\u0301'.repeat(1000)}"` },
      ],
    };
    // The parsed text would have 1001 characters, one letter and a thousand combining accents; 31
    // are expected back.
    expect(jsonAttachment(content, 'pile.json')).toHaveLength(31);
    expect([rawAttachment(content, 'a.json'), jsonAttachment(content, 'a.json')]).toEqual(['{', undefined]);
    expect(rawAttachment(undefined, 'a.json')).toBeUndefined();
  });

  it('sends no file back whose path could leave its folder', () => {
    // Two dots inside a name are accepted, and so are a single dot or an empty part between
    // slashes. Only ".." as a whole part is refused below.
    expect(['SKILL.md', 'skill/ref.json', 'a/./b', 'docs//x', 'a..b'].filter(isSafeAttachmentPath)).toHaveLength(5);
    expect(['', ' ', '/abs', ' /abs', 'a\\b', '../x', 'a/../b', 'a\0b', 7].filter(isSafeAttachmentPath)).toEqual([]);
  });

  it('keeps what a user supplies out of the package', () => {
    // The backslash keeps the first "${" literal, so `held('TOKEN')` gives "${TOKEN}".
    const held = (name: string) => `$\{${name}}`;
    // A key that users supply gets its placeholder even if a value was typed, so "typed" doesn't
    // reach the stored map.
    const stored = placeholderSecretMap({ TOKEN: 'typed', MODE: 'fast' }, ['TOKEN', 'x-api-key', '']);
    expect(stored).toEqual({ TOKEN: held('TOKEN'), MODE: 'fast', 'x-api-key': held('X_API_KEY'), '': held('VALUE') });
    expect(splitUserSupplied(stored)).toEqual({
      values: { TOKEN: '', MODE: 'fast', 'x-api-key': '', '': '' },
      userSupplied: ['TOKEN', 'x-api-key', ''],
    });
    // Only the placeholder made from the key itself counts. For `api_key` that is "${API_KEY}", so
    // another name stays an ordinary value.
    expect(splitUserSupplied({ api_key: held('OTHER_NAME') })).toEqual({ values: { api_key: held('OTHER_NAME') } });
    expect([placeholderSecretMap({}, []), placeholderSecretMap()]).toEqual([undefined, undefined]);
    expect(placeholderSecretMap(JSON.parse('{"__proto__":"x"}'))).toEqual(JSON.parse('{"__proto__":"x"}'));
  });

  it('knows a secret by its name', () => {
    const secret = ['API_KEY', 'x-auth-token', 'DB_PASSWORD', 'Cookie', 'token', 'connection-string', ' sessionid '];
    // Some words count only as the whole name: "pass" does, "mypass" doesn't. Others count at the
    // end of a name, which is why the plural "passwords" fails.
    expect([...secret, 'username', 'passwords', 'mypass', 'path', 'user-sessionid'].filter(isSecretKey)).toEqual(
      secret,
    );
  });

  it('makes a server name of any name', () => {
    // An underscore is dropped, while white space becomes a hyphen. ' - -' shrinks to one hyphen,
    // which is then cut off, and the empty rest gives the default.
    const names = ['My Server 2', 'Hello_World', ' -x- ', '数据', ' - -', undefined];
    expect(names.map(slugifyServerName)).toEqual([
      'my-server-2',
      'helloworld',
      'x',
      'mcp-server',
      'mcp-server',
      'mcp-server',
    ]);
  });
});

describe('formats', () => {
  const [minute, hour, day] = [60_000, 3_600_000, 86_400_000];
  // A fixed time is passed in, so that the clock can't move a case across a limit.
  const now = Date.UTC(2026, 5, 15);
  const ago = (elapsed: number) => now - elapsed;

  // Units are rounded down: an hour short of thirty days still gives 29 days. A time ahead, the
  // negative row, counts as now.
  it.each([
    [-hour, 'Just now'],
    [minute - 1, 'Just now'],
    [minute, '1 minute ago'],
    [hour - 1, '59 minutes ago'],
    [day, '1 day ago'],
    [30 * day - hour, '29 days ago'],
    [30 * day, formatDate(ago(30 * day))],
  ])('names the time %i ms ago', (elapsed, text) => {
    expect(formatRelativeTime(ago(elapsed), now)).toBe(text);
  });

  it('changes to the date after a week, and says nothing of what is no time', () => {
    expect(formatRecentOrDate(ago(7 * day - 1), now)).toBe('6 days ago');
    expect(formatRecentOrDate(ago(7 * day), now)).toBe(formatFullDate(ago(7 * day)));
    // An unreadable time becomes NaN, whose comparison with a week is false, so it reaches the
    // relative format and gives the empty text there.
    expect(['', 'soon', undefined].flatMap((time) => [formatRecentOrDate(time), formatFullDate(time)])).toEqual(
      Array(6).fill(''),
    );
  });

  it('shortens counts', () => {
    expect([formatCount(-5), formatCount(undefined), formatCount(Number.NaN)]).toEqual(Array(3).fill(formatCount(0)));
    // The fraction is cut off before formatting, which would otherwise keep one decimal.
    expect(formatCount(999.9)).toBe(formatCount(999));
  });

  // Chinese characters win over Latin words, and of several words two initials are taken. The
  // script letters take two UTF-16 units each and must not be split.
  it.each([
    ['数据分析', '数据'],
    ['My 库 tool', '库'],
    ['2048', '20'],
    ['cli-workflow-kit', 'CW'],
    ['Docker', 'D'],
    ['#!', '#'],
    ['𝒜bc 𝒟e', '𝒜𝒟'],
    [' \t\n', 'S'],
  ])('letters the tile of "%s"', (name, text) => {
    expect(getSkillAvatarText(name)).toBe(text);
  });

  it('colours a tile by its key', () => {
    // Exact colours are expected, so a change to the calculation that recolours these tiles fails
    // here. Two keys may share a colour.
    expect(['', 'abc', 'a'].map(getAvatarColor)).toEqual(['#34C759', '#34C759', '#6569E8']);
    expect(getAvatarText('', 'M')).toBe('M');
  });
});

describe('front matter', () => {
  it('reads values and lists, known keys first', () => {
    // The byte order mark and the CRLF line ends must not hide the head. The comment, the key
    // without a value and the value without a key give no row.
    const text = [
      '\uFEFF---',
      '# a comment',
      'author: "Ann \\"A\\""',
      'tags:',
      '  - a',
      '',
      "  - 'b'",
      'empty:',
      ': none',
      '__proto__: x',
      'name: demo',
      '---',
      '',
      'Body',
    ].join('\r\n');
    expect(parseFrontmatter(text)).toEqual({
      rows: [
        ['name', 'demo'],
        ['tags', 'a, b'],
        ['author', 'Ann "A"'],
        ['__proto__', 'x'],
      ],
      body: 'Body',
    });
    expect(stripFrontmatter(text)).toBe('Body');
  });

  it('reads texts of several lines and lists in brackets, and what is said of a skill before what is nested', () => {
    // The nested name comes first and is replaced by the outer one, while the nested author stays
    // because no outer one exists.
    const lines = ['description: >-', '  Reads tables', '  and charts.', 'metadata:', '  name: inner', '  author: Ann'];
    expect(parseFrontmatter(['---', ...lines, 'tags: [a, "b"]', 'name: demo', '---'].join('\n')).rows).toEqual([
      ['name', 'demo'],
      ['description', 'Reads tables and charts.'],
      ['tags', 'a, b'],
      ['author', 'Ann'],
    ]);
  });

  // An empty head, an indented opening line or a closing line of four hyphens doesn't count as
  // front matter, so nothing is cut off.
  it.each(['no head', '---\n---\ntext', ' ---\na: b\n---\n', '---\na: b\n----\n'])('leaves %j whole', (text) => {
    expect(parseFrontmatter(text)).toEqual({ rows: [], body: text });
  });
});

// The last column lists the flags that must be true; the others must be false. A pending review
// leaves just its cancelling, even for a listed plugin.
it.each([
  ['space', 'published', 'pending_review', ['canCancelReview']],
  ['space', 'published', 'published', ['canUpgrade']],
  ['private', 'published', 'published', ['canEdit']],
  ['space', 'delisted', 'rejected', ['canEdit', 'canPublish']],
  ['private', undefined, undefined, ['canEdit', 'canPublish']],
] as const)('allows a %s plugin that is %s and %s just %j', (visibility, listing, display, allowed) => {
  // A rejected request is passed in every row, to show that its reason appears only while the
  // status is "rejected".
  const state = resolveReviewRowState(visibility, listing, display, { rejected: { reason: 'vague' } as never });
  const can = (['canEdit', 'canUpgrade', 'canCancelReview', 'canPublish'] as const).filter((name) => state[name]);
  expect([...can].sort()).toEqual([...allowed].sort());
  expect(state.rejectReason).toBe(display === 'rejected' ? 'vague' : undefined);
});
