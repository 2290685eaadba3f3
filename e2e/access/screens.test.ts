/*
 * Walks through the app's screens in a browser and runs axe on each one, in the light and the dark
 * theme. `TOURS` groups the screens by user and area, and one test per tour opens them in the
 * written order on a single page. A screen's function therefore starts from what the one before
 * left behind, often an open dialog, and has to close or reuse that. It should also wait for
 * something that shows the screen is filled, since the check begins as soon as it returns.
 * Findings are gathered per screen and compared at the end.
 */
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { chooseInMenu, picker } from '../base/steps';
import { meetPilot, openPilot } from '../bots/botSteps';
import { front, goBack, openSettings, setting } from '../channelSettings/steps';
import { field, log, open, start } from '../chat/steps';
import { attach, openShowcase, PDF, QUESTION, replyToQuestion } from '../composer/steps';
import { openContacts, openProfile } from '../contacts/directorySteps';
import { mailboxRow, manageMailboxes } from '../mail/mailboxSteps';
import { folder, mails, openMail, SUPPORT } from '../mail/mailSteps';
import { drag, openContactList } from '../mainWindow/steps';
import { card, cards, marketEntry, openMarkets, openMine, openReviews, row } from '../market/steps';
import { openMePanel } from '../me/steps';
import { scrollBackTo } from '../messages/showcaseSteps';
import { openFile, preview } from '../preview/steps';
import { goTo } from '../settings/steps';
import { chooseTask, openTask } from '../summary/detailSteps';
import { openList } from '../summary/listSteps';
import { cards as answers, openWorkbenchBeside, say } from '../summary/workbenchSteps';
import { test } from '../support/journey';
import type { Service } from '../support/profile';
import { button, heading, loginForm, menu, press, shows, switcher } from '../support/steps';
import { seriousFaults, withAxe } from './axe';

/** Opens a screen from the one before it. */
type Open = (page: Page, service: Service) => Promise<unknown>;

interface Tour {
  /** Who is signed in. */
  user?: string;
  /**
   * Order matters: the keys run as written and also name the screen in a failure. Moving or
   * removing a screen changes the start of the next one.
   */
  screens: Record<string, Open>;
}

/**
 * A name given as text also matches parts of labels, so several tabs may fit; `first()` settles on
 * one.
 */
const chooseTab = (page: Page, name: string | RegExp) => page.getByRole('tab', { name }).first().click();
const chooseItem = (page: Page, name: string | RegExp) => page.getByRole('menuitem', { name }).click();
/**
 * Without a name any dialog will do. `last()` takes the one latest in the document, which matters
 * when dialogs are stacked.
 */
const dialog = (page: Page, name?: string | RegExp) => page.getByRole('dialog', { name }).last().waitFor();
/**
 * Waits for an entry, not just for the container, so that axe doesn't check an empty list.
 */
const firstRow = (page: Page, role: 'tabpanel' | 'search') =>
  page.getByRole(role).getByRole('listitem').first().waitFor();

/** Closes every dialog; some come back from under another. */
const leave = (page: Page) =>
  expect
    .poll(async () => {
      // Escape is pressed before the count, so even a screen with nothing open gets one press.
      // With two dialogs stacked, the count is 1 after the first press and polling presses again
      // until it is 0.
      await page.keyboard.press('Escape');
      return page.locator('dialog.vz-dialog-layer').count();
    })
    .toBe(0);

/**
 * Gives back an opener for a dialog that is one button away. It doesn't close what is open, so the
 * button has to be reachable from the screen before.
 */
const pressed = (name: string) => async (page: Page) => {
  await press(page, name);
  await dialog(page);
};

/**
 * Relies on the search dialog being open with its word already typed, as `'search: all'` leaves
 * it.
 */
const searchTab = (name: string) => async (page: Page) => {
  await chooseTab(page, name);
  await firstRow(page, 'tabpanel');
};

const infoPage = (name: string) => async (page: Page) => {
  // The count is read at once, without waiting: on the first page there is no Back and nothing to
  // leave, while on a later one the open page is left first.
  if ((await page.getByRole('dialog').getByRole('button', { name: 'Back' }).count()) > 0) await goBack(page);
  await setting(page, name).click();
  await front(page).locator('input, textarea, button, [role=switch], li, img').first().waitFor();
};

const settingsPage = (name: string) => async (page: Page) => {
  await goTo(page, name);
  await heading(page, name).last().waitFor();
};

const contactList = (name: Parameters<typeof openContactList>[1]) => async (page: Page) => {
  // Goes to the contacts afresh, so it doesn't depend on which list was open before.
  await openContactList(await openContacts(page), name);
};

/** Waits for some words of the file. */
const previewed = (name: string, words: string) => async (page: Page) => {
  await openFile(page, name);
  // The preview can stand open before the file's text is drawn, so words from inside it are
  // awaited.
  await preview(page).getByText(words).first().waitFor();
};

const TOURS: Record<string, Tour> = {
  'before the sign-in': {
    screens: {
      'sign-in': async (page) => {
        await page.goto('/login');
        await loginForm(page).waitFor();
      },
      'QR code': async (page) => {
        await press(page, 'QR login');
        await page.getByRole('img', { name: 'QR login' }).waitFor();
      },
      registration: async (page) => {
        // Loads the login page again instead of going back from the QR code, which gives a known
        // start.
        await page.goto('/login');
        await press(page, 'Register account');
        await heading(page, 'Create account').waitFor();
      },
      'password reset': async (page) => {
        await page.goto('/login');
        await press(page, 'Forgot password');
        await button(page, 'Reset password').waitFor();
      },
      invitation: async (page) => {
        await page.goto('/join/acme-open');
        await heading(page, 'Acme').waitFor();
      },
    },
  },

  'without a space': {
    user: 'nora',
    screens: {
      gate: async (page) => {
        await page.goto('/');
        await heading(page, 'Welcome to').waitFor();
      },
      'new space': pressed('Create new organization'),
      'invite code': async (page) => {
        // The dialog of `'new space'` is still open and has to go before the other button is
        // pressed.
        await leave(page);
        await press(page, 'Join with invite code');
        await page.getByRole('textbox', { name: 'Enter invite code' }).waitFor();
      },
    },
  },

  messages: {
    user: 'sam',
    screens: {
      // Tall enough for the messages of every kind at once.
      'messages of every kind': async (page, service) => {
        await openShowcase(page, service);
        await page.setViewportSize({ width: 1200, height: 4000 });
        // `nth` counts from 0, so this waits until a thirty-first message is visible.
        await log(page).getByRole('article').nth(30).waitFor();
      },
      'message menu': async (page) => {
        // Returns to an ordinary height before the menu is opened, since the 4000 pixels served
        // just the screen before.
        await page.setViewportSize({ width: 1200, height: 800 });
        await log(page).getByText(QUESTION, { exact: true }).first().click({ button: 'right' });
        await page.getByRole('menu').waitFor();
      },
      'forward picker': async (page) => {
        await chooseItem(page, 'Forward');
        await picker(page).getByRole('checkbox').first().waitFor();
      },
      reactions: async (page) => {
        await leave(page);
        await chooseInMenu(page, QUESTION, 'React');
        await dialog(page, 'React');
      },
      'forwarded history': async (page) => {
        await page.keyboard.press('Escape');
        await (await scrollBackTo(page, button(page, 'Group chat history'))).click();
        await dialog(page, 'Group chat history');
      },
      'image viewer': async (page) => {
        await press(page, 'cover-dusk.png');
        await dialog(page, 'Image viewer');
      },
    },
  },

  'a chat': {
    user: 'sam',
    screens: {
      'a reply with a file': async (page, service) => {
        await openShowcase(page, service);
        // Reply and attachment are left unsent, so that both stand in the composer when axe looks
        // at it.
        await replyToQuestion(page);
        await attach(page, PDF);
        await page.getByRole('list', { name: 'Attachments' }).getByText(PDF.name).waitFor();
      },
      emoji: pressed('Emoji'),
      mentions: async (page) => {
        await page.keyboard.press('Escape');
        // Types with real key events instead of filling the field, so that the list of names can
        // react to the `@`.
        await field(page).pressSequentially('@');
        await page.getByRole('option').first().waitFor();
      },
      search: async (page) => {
        await page.keyboard.press('Escape');
        await press(page, 'Search chat history');
        // The search stays open after this, because the filter and the files of the chat start
        // from it.
        await page.getByRole('searchbox', { name: 'Search keywords' }).fill('e');
        await firstRow(page, 'search');
      },
      'search filter': pressed('Filter'),
      'files of the chat': async (page) => {
        // Meant for the filter's dialog and not for the search, whose Files tab is used next and
        // which `threads` closes later.
        await page.keyboard.press('Escape');
        await chooseTab(page, 'Files');
        await firstRow(page, 'search');
      },
      threads: async (page) => {
        await press(page, 'Close search');
        await press(page, 'Threads');
        await page.getByRole('complementary', { name: 'Threads' }).getByRole('listitem').first().waitFor();
      },
      thread: async (page) => {
        const panel = page.getByRole('complementary', { name: 'Threads' });
        // Takes the first button of the first entry. The thread opens in the same panel, and its
        // text field tells it from the list.
        await panel.getByRole('listitem').first().getByRole('button').first().click();
        await panel.getByRole('textbox').waitFor();
      },
    },
  },

  'lists and search': {
    user: 'ann',
    screens: {
      'recent chats': start,
      'followed chats': async (page) => {
        await chooseTab(page, 'Following');
        await shows(page, 'Product');
      },
      'wide navigation': async (page) => {
        await drag(page, 'navigation', 1);
        await page.locator('.vz-layout-tab-expanded').waitFor();
      },
      spaces: async (page) => {
        await switcher(page).click();
        await dialog(page, 'Joined organizations');
      },
      'join a space': pressed('Join new organization'),
      'new group': async (page) => {
        // The list of spaces and the dialog for joining one may both be open now; `leave` copes
        // with either number.
        await leave(page);
        await press(page, 'New');
        await chooseItem(page, 'Start group chat');
        await page.getByRole('checkbox', { name: 'Bo Berg' }).waitFor();
      },
      'group avatar': pressed('Customize group avatar'),
      'search: all': async (page) => {
        await leave(page);
        await press(page, 'Search');
        await page.getByRole('dialog').getByRole('searchbox').fill('a');
        // A button in the Files region means that hits have come, not just the empty frame of the
        // results. The tabs after this reuse the same word.
        await page.getByRole('tabpanel').getByRole('region', { name: 'Files' }).getByRole('button').first().waitFor();
      },
      'search: contacts': searchTab('Contacts'),
      'search: groups': searchTab('Groups'),
      'search: messages': searchTab('Chat'),
      'search: files': searchTab('Files'),
      'search: docs': searchTab('Docs'),
      'search: drive': searchTab('Drive'),
    },
  },

  'settings and the own profile': {
    user: 'ann',
    screens: {
      settings: async (page) => {
        await start(page);
        await press(page, 'Settings');
        await heading(page, 'General').first().waitFor();
      },
      account: settingsPage('Account and security'),
      notifications: settingsPage('Notifications and sounds'),
      'voice input': settingsPage('Voice input'),
      'other devices': settingsPage('Suilan on other devices'),
      help: settingsPage('Help and about'),
      guide: async (page) => {
        await press(page, 'User guide');
        await dialog(page, 'How Suilan organizes work');
      },
      secrets: async (page) => {
        // The guide was opened from the settings; once it is closed they are opened again to reach
        // the secrets.
        await press(page, 'Close onboarding');
        await press(page, 'Settings');
        await goTo(page, 'Account and security');
        await press(page, 'Manage');
        await page.getByRole('article').first().waitFor();
      },
      'new secret': pressed('Add secret'),
      'own profile': (page) => openMePanel(page),
      'own QR code': pressed('My QR code'),
    },
  },

  'files and previews': {
    user: 'ann',
    screens: {
      files: async (page) => open(await start(page), 'Reference'),
      'Markdown file': previewed('guide.md', 'What a new colleague should know'),
      'PDF file': previewed('handbook.pdf', 'Leaf 1 of the handbook'),
      'table file': previewed('routes.xlsx', 'Alder Vale'),
      'code file': previewed('route.ts', 'interface'),
      'JSON file': previewed('ids.json', 'largest'),
      'HTML file': (page) => openFile(page, 'report.html'),
    },
  },

  contacts: {
    user: 'mia',
    screens: {
      directory: openContacts,
      profile: (page) => openProfile(page, '张三'),
      'new friends': contactList('New friends'),
      'saved groups': contactList('Saved groups'),
      'picker of a new group': async (page) => {
        await press(page, 'New group');
        await page.getByRole('region', { name: 'Select contacts' }).getByRole('checkbox').first().waitFor();
      },
      blacklist: contactList('Blacklist'),
    },
  },

  'the pages of “Chat info”': {
    user: 'mia',
    screens: {
      'chat info': async (page) => openSettings(await start(page), 'Crew'),
      members: infoPage('View all 126 members'),
      'group QR code': infoPage('Group QR code'),
      'group name': infoPage('Group chat name'),
      announcement: infoPage('Group announcement'),
      'GROUP.md': infoPage('GROUP.md'),
      management: infoPage('Group management'),
      'next owner': infoPage('Transfer owner'),
    },
  },

  summaries: {
    user: 'ann',
    screens: {
      list: async (page) => {
        await openList(page);
        await page.getByRole('article').first().waitFor();
      },
      invitation: async (page) => {
        await chooseTask(page, 'Weekly report');
        await press(page, 'View confirmation status');
        await button(page, 'Confirm and submit').waitFor();
      },
      summary: (page) => openTask(page, 'Launch status'),
      citation: async (page) => {
        await press(page, '[4]');
        await dialog(page, 'Citation [4]');
      },
      'other wording': async (page) => {
        await page.keyboard.press('Escape');
        await press(page, 'Regenerate');
        await dialog(page);
      },
      editor: async (page) => {
        // The dialog for another wording is closed without being confirmed, and the editor is then
        // opened on the same summary.
        await leave(page);
        await press(page, 'Edit');
        await page.getByRole('textbox', { name: 'Edit summary content...' }).waitFor();
      },
      schedules: async (page) => {
        // Goes by address, so the open editor doesn't have to be closed by hand first.
        await page.goto('/summary/schedules');
        await page.getByRole('article').first().waitFor();
      },
      schedule: async (page) => {
        await page.getByRole('button', { name: 'Edit scheduled summary' }).first().click();
        await dialog(page);
      },
    },
  },

  'the making of a summary': {
    user: 'ann',
    screens: {
      workbench: async (page) => {
        await openWorkbenchBeside(page, '全员');
        // Something has to be said here, because the preview awaited next is an answer in the
        // workbench.
        await say(page, 'Summarize this week');
        await answers(page, /^Summary preview/).waitFor();
      },
      'choice of chats': pressed('Select chats'),
      'choice of people': async (page) => {
        await leave(page);
        // `pressed` makes a function, which is called at once with the page because the other
        // dialog has to be closed first.
        await pressed('Select participants')(page);
      },
      'shared summary': async (page) => {
        await open(await start(page), '全员');
        await page.getByRole('button', { name: 'View all' }).first().click();
        await dialog(page, 'Full summary');
      },
    },
  },

  mail: {
    user: 'ann',
    screens: {
      inbox: openMail,
      'new mail': async (page) => {
        await press(page, 'Compose');
        // Sent without a recipient so that the composer shows its error, which is the state to be
        // checked.
        await press(page, 'Send');
        await shows(page, 'Add at least one recipient');
      },
      draft: async (page) => {
        await page.keyboard.press('Escape');
        // The new mail is given up first, before the folder with the drafts is opened.
        await page.getByRole('button', { name: 'Cancel' }).first().click();
        await folder(page, 'Drafts').click();
        await mails(page).filter({ hasText: 'Invoice' }).click();
        await shows(page, 'This email has not been sent and needs your approval');
      },
      mailboxes: manageMailboxes,
      'connecting an agent': async (page) => {
        await press(page, 'Connect Agent');
        await dialog(page);
      },
      rules: async (page) => {
        await leave(page);
        await mailboxRow(page, SUPPORT).getByRole('button', { name: 'Rules' }).click();
        await page
          .getByText(/Sender Is/)
          .first()
          .waitFor();
      },
      'new rule': pressed('New rule'),
      authorization: async (page, service) => {
        // The link comes from the service, so the page opens on a request that was really started.
        // The wait for a radio button shows that its choices are there.
        const { link } = await service.mailAuth({ action: 'start', bot: 'helper', space_id: SAMPLE_SPACES.acme });
        await page.goto(link);
        await page.getByRole('radio').first().waitFor();
      },
    },
  },

  markets: {
    user: 'ann',
    screens: {
      skills: openMarkets,
      skill: async (page) => {
        await card(page, 'Release notes').click();
        await page.getByRole('dialog').getByRole('tab', { name: 'Version History' }).waitFor();
      },
      'skill for a bot': async (page) => {
        // The skill's own dialog is closed first, as the button is pressed on a card of the list
        // behind it.
        await leave(page);
        await cards(page).first().getByRole('button', { name: 'Add to Bot' }).click();
        await dialog(page, 'Add to Bot');
      },
      connectors: async (page) => {
        await leave(page);
        await marketEntry(page, 'MCP').click();
        await card(page, 'Trail Notes').waitFor();
      },
      connector: async (page) => {
        await card(page, 'Trail Notes').click();
        await page.getByRole('dialog').getByRole('tab', { name: 'JSON' }).click();
      },
      experts: async (page) => {
        await leave(page);
        await marketEntry(page, 'Experts').click();
        await card(page, 'Trip Planner').waitFor();
      },
      squad: async (page) => {
        await chooseTab(page, 'Squads');
        await card(page, 'Launch Crew').click();
        await shows(page, '3 experts');
      },
    },
  },

  publications: {
    user: 'ann',
    screens: {
      'own publications': async (page) => {
        await openMarkets(page);
        await marketEntry(page, 'My publications').click();
        await row(page, 'Packing Coach').waitFor();
      },
      'new skill': async (page) => {
        await openMine(page, 'skills');
        await press(page, 'Publish Skill');
        await chooseItem(page, /^Manual Upload/);
        await dialog(page, 'Publish Skill');
      },
      'new connector': async (page) => {
        // `openMine` is called again with another kind; the dialog of the new skill isn't closed
        // by hand before it.
        await openMine(page, 'mcp');
        await press(page, 'Publish MCP');
        await page.getByTestId('mcp-publish-method-manual').click();
        await dialog(page, 'Publish MCP');
      },
      'a connector’s server': async (page) => {
        // Fills in a name and goes one step on in the dialog opened before; the tour leaves it
        // there without publishing.
        await page.getByRole('textbox', { name: 'Name', exact: true }).fill('Demo');
        await press(page, 'Next');
      },
      review: async (page) => {
        await openReviews(page);
        await row(page, 'SQL explain').waitFor();
      },
    },
  },

  'apps and bots': {
    user: 'ivy',
    screens: {
      cards: async (page) => {
        await open(await start(page), 'Pilot');
        await log(page).locator('.ac-adaptiveCard').first().waitFor();
      },
      bot: async (page, service) => {
        await meetPilot(page, service);
        await openPilot(page);
      },
      'report of a bot’s agent': async (page) => {
        await press(page, 'View claw info');
        // The figure belongs to the report, so the wait ends when the agent's data is shown rather
        // than the bare dialog.
        await shows(page, '182.4 GB');
      },
      'bot management': async (page) => {
        // One Escape instead of `leave`, which would go on until no dialog is left and could take
        // away the page with the next button.
        await page.keyboard.press('Escape');
        await pressed('Bot Management')(page);
      },
      'replies without @': async (page) => {
        await page.getByRole('button', { name: /^Reply without @/ }).click();
        await page.getByRole('switch').first().waitFor();
      },
      'card messages': async (page) => {
        // Leaves the page about replies first, as the button for the card messages stands on the
        // one before it.
        await press(page, 'Back');
        await page.getByRole('button', { name: /^Card messages/ }).click();
        await page.getByRole('switch').first().waitFor();
      },
      webhooks: async (page) => {
        await leave(page);
        await press(page, 'Chat info');
        await page.getByRole('button', { name: 'Message push' }).click();
        await page.getByRole('listitem', { name: 'CI', exact: true }).waitFor();
      },
      'new webhook': pressed('New webhook'),
      apps: async (page) => {
        await leave(page);
        await menu(page, 'Apps').click();
        await page.getByRole('region', { name: 'Platform apps' }).getByRole('button').first().waitFor();
      },
    },
  },
};

// Tests are made while the module loads, one per tour, so a tour that breaks off doesn't stop the
// others.
for (const [name, { user, screens }] of Object.entries(TOURS)) {
  test(`axe finds nothing serious in ${name}`, async ({ newProfile, service }) => {
    // The checker is added before the first screen loads, as it reaches just the documents loaded
    // afterwards. The browser also reports a wish for less motion, which can leave fewer
    // animations to wait for.
    const page = await withAxe(await newProfile({ user, reducedMotion: 'reduce' }));
    const faults: Record<string, string[]> = {};
    for (const [screen, open] of Object.entries(screens)) {
      // `open` is the tour's function here and hides the import of that name. If it throws, the
      // test ends and the later screens of the tour go unchecked.
      await open(page, service);
      const found = await seriousFaults(page);
      // A screen enters the record just when something was found, so an empty record means a pass,
      // and a failure shows the faults of all the tour's screens at once.
      if (found.length > 0) faults[screen] = found;
    }
    expect(faults).toEqual({});
  });
}
