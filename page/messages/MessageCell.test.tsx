/*
 * Renders message rows in a signed-in test app and checks what a reader sees and can press: the
 * sender's name and marks, the row's modes and failures, and the text itself. A payload is decoded
 * by the registry, wrapped by `fakeMessage` and drawn by `MessageCell` with a fake context whose
 * mocks record the calls. What is known of people lives in shared caches, which the tests fill
 * before drawing, or afterwards to check that a drawn row follows. Signing in and resetting around
 * each test keeps that state from leaking.
 */
import { act, fireEvent, render, screen, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import {
  notifyCurrentImChannelInfoListeners,
  notifyCurrentImSubscriberChangeListeners,
  setCurrentImChannelInfoCache,
  setCurrentImChannelSubscribersCache,
} from '@/framework/im/currentImChannels';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { EndpointID } from '@/framework/registry/endpointKeys';
import { resetApp, signInApp } from '@/framework/testing/testApp';
import type { MessageWrap } from '@/im/message/messageWrap';
import { ContentRegistry } from '@/imClient/contentRegistry';
import { PlainTextContent } from '@/imClient/contents';
import { type JsonObject, MessageReasonCode } from '@/imClient/frames';
import { Channel, type Message, MessageStatus, type OrgData } from '@/imClient/records';
import { MessageBase } from './frame/MessageBase';
import { MessageCell } from './MessageCell';
import { senderOf } from './sender';
import { fakeContext, fakeMessage } from './testing/fakeContext';
import { RichTextContent } from './text/richTextContent';
import { RichTextCell, TextCell } from './text/textCells';
import { ThreadCreatedCell } from './threads/ThreadCreatedCell';
import { ThreadCreatedContent } from './threads/threadCreatedContent';

const FLAME_NOTICE = '[This is a burn-after-reading message. View it on mobile.]';
const registry = new ContentRegistry();
registry.register(14, () => new RichTextContent());

/**
 * The payload is spread after the default type, so a test can turn the text into another kind,
 * such as `type: 14` for blocks. `fields` sets the record around the content, such as its sender
 * or channel.
 */
const said = (payload: JsonObject, fields?: Partial<Message>) =>
  fakeMessage(registry.decode({ type: 1, ...payload }), fields);

/**
 * A second call adds another row to the same document. `screen` then searches all rows, while the
 * returned container holds just this one.
 */
function draw(message: MessageWrap, context = fakeContext()) {
  return { context, row: render(<MessageCell message={message} context={context} />).container };
}

/**
 * The cache is filled before the listeners are told, so that one which reads the cache on the
 * notice finds the new information.
 */
function know(uid: string, title: string, orgData: OrgData = {}) {
  const info = { channel: new Channel(uid, 1), title, orgData };
  setCurrentImChannelInfoCache(info);
  notifyCurrentImChannelInfoListeners(info);
}

beforeEach(() => {
  signInApp({ uid: 'sam', token: 't', name: 'Sam', spaceId: 'home' });
  // Kinds other than 1 and 14 get undefined from this factory.
  ZERuv.messageManager.registerMessageFactor((type) => ({ 1: TextCell, 14: RichTextCell })[type]);
  know('tess', 'Tess');
});
afterEach(() => resetApp());

describe('the sender', () => {
  it('is named by the own remark, else the nickname in the group, else the account', () => {
    const message = said({});
    // The names are collected as knowledge grows, since a later entry hides an earlier one: the
    // account's title, then the name in the group, then the own remark. The last name is that of
    // the signed-in user.
    const names = [senderOf(message).name];
    setCurrentImChannelSubscribersCache(message.channel, [{ uid: 'tess', name: 'Tess', remark: 'T' }]);
    names.push(senderOf(message).name);
    know('tess', 'Tess', { remark: 'Boss' });
    expect([...names, senderOf(message).name, senderOf(said({}, { fromUID: 'sam' })).name]).toEqual([
      'Tess',
      'T',
      'Boss',
      'Sam',
    ]);
  });

  // The name stored with the reaction is still Tess, yet Captain must appear three times: at the
  // head of the text, under its reaction and on the thread's card. Both rows are drawn before the
  // members arrive, so they have to redraw on the notice.
  it('has the same name under what they reacted to and on the card of their thread, once the members are known', () => {
    const zunoReactions = [{ uid: 'tess', name: 'Tess', reactionKey: '👍' }] as Message['zunoReactions'];
    const text = said({ content: 'Ship it' }, { zunoReactions });
    const card = fakeMessage(Object.assign(new ThreadCreatedContent(), { channel_id: 'team____t1' }));
    draw(text);
    render(<ThreadCreatedCell message={card} context={fakeContext()} />);
    act(() => {
      setCurrentImChannelSubscribersCache(text.channel, [{ uid: 'tess', name: 'Tess', remark: 'Captain' }]);
      notifyCurrentImSubscriberChangeListeners(text.channel);
    });
    expect(screen.getAllByText('Captain')).toHaveLength(3);
  });

  // The signed-in user's space is "home". A person from "lab" is marked; one from "home" is not,
  // even when older fields call them external. A mark on the message itself outweighs the person's
  // home, and a person chat shows no mark at all.
  it.each([
    [{}, { home_space_id: 'lab', home_space_name: 'Lab' }, 'Lab'],
    [{}, { home_space_id: 'home', is_external: 1, source_space_name: 'Old' }, ''],
    [{ from_is_external: 1, from_source_space_name: 'Old' }, { home_space_id: 'home' }, 'Old'],
    [{ channel: new Channel('tess', 1) }, { home_space_id: 'lab', home_space_name: 'Lab' }, ''],
  ])('is marked with a foreign space: message %j, person %j', (fields, orgData, space) => {
    know('tess', 'Tess', orgData);
    expect(senderOf(said({}, fields)).sourceSpaceName).toBe(space);
  });

  it('shows when the information arrives; a webhook’s is never asked for, and nobody can pose as one', () => {
    // The promise never settles, so information can reach a row only through `know`, and the mock
    // merely records whether anyone asked.
    const fetched = vi.fn(() => new Promise<never>(() => {}));
    currentImRuntime().config.provider.channelInfoCallback = fetched;
    const from = { kind: 'webhook', name: 'Builds' };
    const hook = draw(said({ content: 'green', from }, { fromUID: 'iwh_1' })).row;
    expect(hook).toHaveTextContent(/^BuildsPush/);
    expect(within(hook).queryByRole('button')).toBeNull();
    // Both messages come from the same uid, but the webhook's name has changed in between, so the
    // row needs a head line of its own despite its predecessor.
    const renamed = said({ from: { ...from, name: 'Deploys' } }, { fromUID: 'iwh_1' });
    expect(draw(Object.assign(renamed, { preMessage: said({ from }, { fromUID: 'iwh_1' }) })).row).toHaveTextContent(
      /^Deploys/,
    );
    const revoked = said({ from }, { fromUID: 'iwh_1' });
    Object.assign(revoked.remoteExtra, { revoke: true, revoker: 'sam' });
    expect(draw(revoked).row).toHaveTextContent(/^You recalled a message from .Builds.$/);
    // This has to be checked before the next row is drawn, because that row's sender is not in the
    // cache and may well be asked for.
    expect(fetched).not.toHaveBeenCalled();

    // The payload claims to be a webhook's, but the uid is not one. The name must be followed
    // directly by a digit, which leaves no room for the Push tag that a webhook's name carries.
    const { row } = draw(said({ content: 'hi', from }, { fromUID: 'li' }));
    act(() => know('li', 'Li', { realname_verified: 1 }));
    expect(row).toHaveTextContent(/^Li\d/);
    expect(row.querySelector('.vz-realname-badge')).not.toBeNull();
  });
});

describe('a row', () => {
  // The message before has the same sender in all three cases. A plain text lets the row go
  // without a head line, whereas a forced standalone row or a preceding notice brings it back.
  it.each([
    ['a text', {}, false, 0],
    ['a fold', {}, true, 1],
    ['a notice', { type: 1002 }, false, 1],
  ])('after %s of its sender has a head line or none', (_, before, standalone, heads) => {
    const message = Object.assign(said({ content: 'and' }), { preMessage: said(before) });
    const { row } = draw(message, fakeContext({ forceStandaloneMessage: () => standalone }));
    expect(within(row).queryAllByRole('button', { name: 'Tess' })).toHaveLength(heads);
  });

  it('in multi-select mode is ticked once by any click, and opens no menu', async () => {
    const message = said({ content: 'hi' });
    const { context } = draw(message, fakeContext({ editOn: () => true }));
    await userEvent.click(screen.getByRole('checkbox'));
    await userEvent.click(screen.getByText('hi'));
    fireEvent.contextMenu(screen.getByText('hi'));
    // Two clicks must make exactly two calls: a click on the checkbox that also counted as one on
    // the row would make three. Both pass true because the fake context never records the tick.
    expect(vi.mocked(context.checkeMessage).mock.calls).toEqual(Array(2).fill([message.message, true]));
    expect(context.showContextMenus).not.toHaveBeenCalled();
    expect(screen.queryByRole('button')).toBeNull();
  });

  // The same reason code reads differently by the chat it failed in: a bot is to be added as a
  // friend first, while with a person it speaks of muting. The channel therefore comes from the
  // context, not from the message.
  it.each([
    [MessageReasonCode.reasonNotInWhitelist, 'helper', 1, 'Add this bot as a friend before messaging it.'],
    [MessageReasonCode.reasonNotInWhitelist, 'tess', 1, 'You are muted, or all members are muted.'],
    [MessageReasonCode.reasonChannelNotExist, 'team____t1', 5, 'This thread has been deleted or does not exist.'],
    [MessageReasonCode.reasonUnknown, 'tess', 1, 'Not sent.'],
  ])('that failed with %i in %s says why, and asks before it sends again', async (reasonCode, id, type, reason) => {
    know('helper', 'Helper', { robot: 1 });
    const message = Object.assign(said({}, { fromUID: 'sam', status: MessageStatus.failed }), { reasonCode });
    const { context } = draw(message, fakeContext({ channel: () => new Channel(id, type) }));
    expect(screen.getByRole('alert')).toHaveTextContent(reason);
    // Answering No must leave the button in place for a second round, and only Yes may send, hence
    // a single call after two rounds.
    for (const answer of ['No', 'Yes']) {
      await userEvent.click(screen.getByRole('button', { name: 'Send again' }));
      await userEvent.click(await screen.findByRole('button', { name: answer }));
    }
    expect(context.resendMessage).toHaveBeenCalledExactlyOnceWith(message.message);
  });

  it('whose cell breaks shows as unknown, until it is revoked', () => {
    // React logs an error that a boundary catches, which would clutter the output of this test.
    vi.spyOn(console, 'error').mockImplementation(() => {});
    // A component that returns a plain object makes React throw while rendering, so this cell
    // breaks without any special message content.
    ZERuv.messageManager.registerCell(1, () => () => ({}) as never);
    const props = { message: said({}), context: fakeContext() };
    const { container, rerender } = render(<MessageCell {...props} />);
    expect(container).toHaveTextContent(/can’t show this message.*1/);
    // The reset key goes from undefined, as there was no edit, to "revoked". Without that change
    // the boundary would keep its fallback and the recall would stay hidden.
    props.message.revoke = true;
    rerender(<MessageCell {...props} />);
    expect(container).toHaveTextContent(/^Tess recalled a message$/);
  });

  it('keeps the keyboard’s focus when its message is edited', () => {
    const props = { message: said({ content: 'hi' }), context: fakeContext() };
    const { rerender } = render(<MessageCell {...props} />);
    // The element is kept from before the edit, so the checks below hold only if the same node
    // gets the new text. The edit changes the boundary's reset key from undefined to 1, and that
    // must not build the row anew, or the focus would be lost.
    const body = screen.getByRole('group');
    body.focus();
    Object.assign(props.message.remoteExtra, { isEdit: true, editedAt: 1, contentEdit: new PlainTextContent('hello') });
    props.message.resetParts();
    rerender(<MessageCell {...props} />);
    expect(body).toHaveFocus();
    expect(body).toHaveTextContent('hello');
  });

  it('leads to the thread of a message that has one', async () => {
    const onThreadClick = vi.fn();
    const threadInfo = { threadName: 'Paper', replyCount: 5, hasUnread: true, lastRepliers: [] };
    render(<MessageBase message={said({})} context={fakeContext()} {...{ threadInfo, onThreadClick }} />);
    // The button's accessible name has to carry both the thread's name and the number of replies.
    await userEvent.click(screen.getByRole('button', { name: /Paper.*5 replies/ }));
    expect(onThreadClick).toHaveBeenCalledOnce();
  });
});

describe('a text', () => {
  // One row is the burning message itself and the other quotes it, which makes two notices. The
  // whole body is searched, so the words may not turn up in either row. Even in multi-select mode
  // the first has no checkbox.
  it('that burns after reading is not shown, quoted or ticked', () => {
    const secret = { type: 1, content: 'secret', flame: 1 };
    draw(said(secret), fakeContext({ editOn: () => true }));
    draw(said({ content: 'what?', reply: { from_name: 'Tess', payload: secret } }));
    expect(screen.getAllByText(FLAME_NOTICE)).toHaveLength(2);
    expect(document.body).not.toHaveTextContent('secret');
    expect(screen.queryByRole('checkbox')).toBeNull();
  });

  it('names whom it quotes as the chat does, by the own remark', () => {
    const reply = { from_uid: 'tess', from_name: 'Tess', payload: { type: 1, content: 'when?' } };
    draw(said({ content: 'now', reply }, { fromUID: 'sam' }));
    // The remark arrives after the row was drawn, so the quote must redraw and put it in place of
    // the name sent along in the reply.
    act(() => know('tess', 'Tess', { remark: 'Boss' }));
    screen.getByRole('button', { name: /^Boss when\?/ });
  });

  it('goes to the message that it quotes, but not by a link in the quote, which a preview may take', async () => {
    const openWebhookPreview = vi.fn();
    // Stands in for a preview that takes over a link: it stops the browser from following the link
    // and calls the opener it was given.
    ZERuv.endpointManager.setMethod(EndpointID.convoyPreviewClickHandler, (open: () => void) => (event: Event) => {
      event.preventDefault();
      open();
    });
    const reply = { message_seq: 7, from_name: 'Li', payload: { type: 1, content: 'see https://a.io' } };
    const { context } = draw(said({ content: 'ok', reply }), fakeContext({ openWebhookPreview }));
    await userEvent.click(screen.getByRole('link'));
    expect(openWebhookPreview).toHaveBeenCalledOnce();
    await userEvent.click(screen.getByRole('button', { name: /^Li see/ }));
    // Called once after two clicks: the one on the link opened the preview and must not have gone
    // on to the quote around it.
    expect(context.locateMessage).toHaveBeenCalledExactlyOnceWith(7);

    // A sequence number of 0 means that the quoted message has no place in this chat, as after
    // forwarding, so there is nothing to go to.
    draw(said({ content: 'forwarded', reply: { ...reply, message_seq: 0, from_name: 'Bo' } }));
    expect(screen.getByRole('button', { name: /^Bo see/ })).toBeDisabled();
  });

  it('that would hold up the window is shown as typed, and so are the blocks past the 200th', () => {
    // Read as Markdown, this would be 5000 block quotes inside one another.
    const nested = `${'>'.repeat(5000)} deep`;
    expect(draw(said({ content: nested })).row).toHaveTextContent(nested);
    const { row } = draw(said({ type: 14, content: Array(300).fill({ text: 'x' }) }));
    const texts = [...row.querySelectorAll('.vz-markdown')].map((text) => text.textContent);
    // The first 200 blocks are drawn one by one, and the remaining 100 are joined into one text.
    // From index 199 on that leaves the 200th block and a run of 100 letters.
    expect(texts.slice(199)).toEqual(['x', 'x'.repeat(100)]);
  });

  it('of invisible signs is at least called a message, unless it only quotes the one that a file answers', () => {
    // A zero-width space, a blank and a word joiner: not empty as a string, but nothing to see.
    expect(draw(said({ content: '\u200b \u2060' })).row).toHaveTextContent('[Message]');
    const reply = { from_name: 'Li', payload: { type: 1, content: 'The plan?' } };
    expect(draw(said({ content: '', reply })).row).toHaveTextContent(/The plan\?$/);
  });

  it('shows each masked word as such, and none as a mark of Markdown', () => {
    // Four asterisks alone on a line are a rule in Markdown, and between words they could open and
    // close bold text. The row is therefore expected to hold a different sign that only looks like
    // an asterisk.
    for (const written of ['fool', '你fool我fool他']) {
      const message = said({ content: written });
      Object.assign(message.content, { unmaskedText: written, text: written.replaceAll('fool', '****') });
      const { row } = draw(message);
      expect(row).toHaveTextContent(written.replaceAll('fool', '∗∗∗∗'));
      expect(row.querySelector('hr, strong, em')).toBeNull();
    }
  });

  it('knows mentions and emoji whatever marks they hold', async () => {
    // The mention starts after "hi ", at offset 3, and its 11 characters hold underscores and a
    // second @. Neither may split it or turn it into emphasis or an address, while `*and*` beside
    // it is still marked up.
    const mention = { entities: [{ uid: 'li', offset: 3, length: 11 }] };
    const { context } = draw(said({ content: 'hi @_a_li@a.io *and* [有品位](bye)', mention }));
    // The emoji's name followed by "(bye)" has the form of a Markdown link, yet must become a
    // picture followed by plain text.
    expect(screen.getByAltText('[有品位]').parentElement).toHaveTextContent('hi @_a_li@a.io and (bye)');
    screen.getByRole('button', { name: '@_a_li@a.io' }).focus();
    await userEvent.keyboard('{Enter}[Space]');
    expect(vi.mocked(context.showUser).mock.calls).toEqual([['li'], ['li']]);
  });

  it('of one custom emoji is a large picture', () => {
    // Only a custom emoji that stands alone is enlarged to 230. A single sign after it brings it
    // down to 22, and an ordinary emoji is 22 even on its own.
    const widths = ['[有品位]', '[有品位]!', '👍'].map((content) =>
      draw(said({ content })).row.querySelector('.vz-msg-row__body img')?.getAttribute('width'),
    );
    expect(widths).toEqual(['230', '22', '22']);
  });

  it('in blocks finds its mentions behind blocks that draw nothing, and survives fields of the wrong kind', async () => {
    const content = [
      { type: 'text', text: 'abc' },
      { type: 'image' },
      null,
      { type: 'file', name: {} },
      { text: '@Li *hi*' },
    ];
    const { context, row } = draw(
      said({ type: 14, content, mention: { entities: [{ uid: 'li', offset: 11, length: 3 }] } }),
    );
    await userEvent.click(screen.getByRole('button', { name: '@Li' }));
    expect(context.showUser).toHaveBeenCalledWith('li');
    // The block without a type still counts as text, and its asterisks stay as typed. A file name
    // that is an object falls back to a general label.
    expect(row).toHaveTextContent(/abc.*Unknown file.*@Li \*hi\*$/);
  });
});
