/*
 * Serves the agent's routes: what it offers, chatting with or without a stream, the history,
 * confirming a proposal and saving. Chatting and confirming act inside answerOnce, so a request
 * repeated under its key gets the kept answer instead of a second turn or task. The streaming
 * route runs the same chat to its end before it plays the steps. Workspace clients get full
 * records, and the other profiles plain text.
 */
import { invalid } from '../../domain/Refusal';
import { isSameSecret } from '../../domain/secrets';
import { type Call, languageOf } from '../../http/api';
import { Fields } from '../../http/Fields';
import { choiceIn } from '../../http/requestParts';
import { RefusalCode, refusal, type SummaryApi } from '../envelope';
import { streamEvents } from '../eventStreams';
import { pause } from '../settings';
import { languageOfRequest } from '../summariser/summarise';
import { capabilitiesIn } from './capabilities';
import { contextIn, isSameScope } from './context';
import { addConversation, answerOnce, findConversation, spokenText } from './conversations';
import { historyRecord, turnRecord } from './records';
import { saveConversation } from './saving';
import { type Step, startProposed, takeTurn } from './turns';

/** The profile of clients that work with previews and proposals. To the others every answer is plain text. */
const WORKSPACE = 'summary_workspace';
const PROFILES = [WORKSPACE, 'summary', 'summary_refine'];
const MAX_ID_LENGTH = 200;
/**
 * Counted after trimming, in UTF-16 units, so that many emoji count as two or more.
 */
const MAX_MESSAGE_LENGTH = 20_000;

/** Answers a message. By then the turn is stored, so that a broken connection loses nothing and repeats nothing. */
function chat(call: Call): { answer: object; steps: Step[] } {
  const { service, body, http } = call;
  const isWorkspace = choiceIn(body, 'profile', PROFILES) === WORKSPACE;
  const id = body.text('session_id', MAX_ID_LENGTH);
  const requestId = body.text('request_id', MAX_ID_LENGTH);
  // Sets no limit here, so that a long message meets the check below, which tells the user what to
  // do.
  const message = body.text('message', Infinity).trim();
  if (message.length > MAX_MESSAGE_LENGTH)
    throw refusal(
      RefusalCode.invalid,
      '消息太长，请缩短后再发送。',
      'This message is too long. Shorten it and send it again.',
    );
  // Workspace clients nest the scope in summary_context, while the others send its fields beside
  // the message. A source that the caller can't read is refused here, before a conversation is
  // added.
  const context = contextIn(call, isWorkspace ? new Fields(body.record('summary_context')) : body);
  const language = languageOfRequest(message, languageOf(http));
  const conversation = findConversation(call, id) ?? addConversation(call, { id, language, context });

  // The word before the id keeps chats and confirmations apart in the one list of answers. The
  // steps are kept as well, so a repeated stream plays the same ones. A refusal is thrown and not
  // kept, so the same request_id can be tried again.
  return answerOnce(conversation, `chat ${requestId}`, () => {
    conversation.language = language;
    // Plain clients don't count scope changes, so the conversation's own version stands in for
    // theirs.
    const { answer, steps } = takeTurn(call, conversation, {
      message,
      isIntent: body.optionalText('input_origin') === 'system_intent',
      startsTeam: body.optionalText('action') === 'start_team_workflow',
      context,
      scopeVersion: isWorkspace ? body.count('scope_version') : conversation.scopeVersion,
    });
    const plain = { reply: spokenText(answer), session_id: id, run_id: `run-${answer.id}` };
    return { answer: isWorkspace ? turnRecord(service, conversation, answer) : plain, steps };
  });
}

/** Plays how the answer came about, and then gives it. */
function streamChat(call: Call): Response {
  // Runs before the stream opens, so a refusal goes out as an ordinary answer and not in the
  // middle of events.
  const { answer, steps } = chat(call);
  return streamEvents(call, async (stream) => {
    for (const { phase, count } of steps) {
      stream.send('progress', { phase, step: phase, count });
      await pause(call.service, stream.ended);
    }
    stream.send('done', answer);
    stream.end();
  });
}

function history(call: Call): object | null {
  const { service, query } = call;
  // Looking up the conversation may add a message to it, if its workflow has ended since.
  const conversation = findConversation(call, query.text('session_id'));
  if (!conversation) return null;
  if (query.optionalText('profile') === WORKSPACE) return historyRecord(service, conversation);
  const messages = conversation.messages.map((message) => ({ role: message.role, content: spokenText(message) }));
  return { session_id: conversation.id, messages };
}

function confirmProposal(call: Call): object {
  const { service, param, body, http } = call;
  const conversation = findConversation(call, param('id'));
  if (!conversation) throw refusal(RefusalCode.notFound, '会话不存在', 'This conversation does not exist.');
  // Without a key, a repeat couldn't be told from a second confirmation.
  const key = http.req.header('idempotency-key');
  if (!key) throw invalid('Idempotency-Key');

  // The checks belong inside: a repeat must get its first answer even though the proposal is no
  // longer open by then.
  return answerOnce(conversation, `confirm ${key}`, () => {
    const { proposal, scopeVersion, context } = conversation;
    // The proposal must belong to the present scope, and so must the client's view of it. One made
    // at scope version 2 fails once the conversation is at 3. Without a proposal the first
    // comparison already fails, so the lines after it can rely on one.
    const isCurrent =
      proposal?.scopeVersion === scopeVersion &&
      body.count('scope_version') === scopeVersion &&
      String(proposal.version) === param('version') &&
      isSameSecret(proposal.token, body.text('proposal_token')) &&
      isSameScope(contextIn(call, new Fields(body.record('summary_context'))), context);
    if (!isCurrent) throw refusal(RefusalCode.conflict, '该方案已失效', 'This proposal is no longer open.');
    return turnRecord(service, conversation, startProposed(call, conversation, proposal.requirement));
  });
}

export function agentRoutes(api: SummaryApi): void {
  api.get('summary-workbench/capabilities', ({ service, spaceId }) => capabilitiesIn(service, spaceId));
  // Drops the steps, which only the stream shows.
  api.post('agent/chat', (call) => chat(call).answer);
  api.post('agent/chat/stream', streamChat);
  api.get('agent/chat/history', history);
  api.post('agent/summary-sessions/:id/proposals/:version/confirm', confirmProposal);
  api.post('summaries/agent', saveConversation);
}
