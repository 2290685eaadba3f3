/*
 * Lays out avatars, badges, notices, progress and empty states in their variants, mostly as fixed
 * markup with texts from useSay. The only state is in Fragile, which fails on request to show what
 * ErrorBoundary puts in its place. The retry buttons have no handler and are there for their
 * looks. ConnectionStatus and NavSignalBadge get no properties, so what they show isn't decided
 * here.
 */
import { Bookmark, CloudOff } from 'lucide-react';
import { useState } from 'react';
import { AiBadge } from '../controls/AiBadge';
import { Badge } from '../controls/Badge';
import { EmptyState } from '../controls/EmptyState';
import { ErrorBoundary } from '../controls/ErrorBoundary';
import { LetterAvatar } from '../controls/LetterAvatar';
import { Notice } from '../controls/Notice';
import { ProgressBar } from '../controls/ProgressBar';
import { RealnameVerifiedBadge } from '../controls/RealnameVerifiedBadge';
import { Spinner } from '../controls/Spinner';
import { Tag } from '../controls/Tag';
import { VZAvatar } from '../controls/VZAvatar';
import { VZButton } from '../controls/VZButton';
import { ConnectionStatus, NavSignalBadge } from '../im/ConnectionStatus';
import { Line, Sample, useSay } from './Sample';

export function StatusExamples() {
  const say = useSay();
  // Neighbours mostly differ in one property, so that its effect can be seen: the same count of
  // 128 with and without muted, a progress bar with and without percent, a spinner in three sizes.
  return (
    <>
      <Sample title={say('头像与标记', 'Avatars and badges')}>
        <Line>
          <LetterAvatar name="夏" size={64} />
          <LetterAvatar name="Daniel" size={40} />
          <LetterAvatar name="屿" />
          <LetterAvatar name="春季画册" neutral />
          <VZAvatar src="/icons/logo.svg" lazy />
          <VZAvatar />
        </Line>
        <Line>
          <Badge count={3} />
          <Badge count={128} />
          <Badge count={128} muted />
          <Badge dot />
          <AiBadge />
          <AiBadge size="small" />
          <RealnameVerifiedBadge />
          <RealnameVerifiedBadge variant="icon" />
        </Line>
        <Line>
          <Tag tone="success">{say('已批准', 'Approved')}</Tag>
          <Tag tone="warning">{say('待处理', 'Open')}</Tag>
          <Tag tone="error">{say('已驳回', 'Declined')}</Tag>
        </Line>
        <Line>
          <ConnectionStatus />
          <NavSignalBadge />
        </Line>
      </Sample>
      <Sample title={say('横幅与进度', 'Notices and progress')}>
        <Notice>{say('加入需要管理员批准。', 'An administrator approves new members.')}</Notice>
        <Notice tone="error" action={<VZButton size="sm">{say('重试', 'Retry')}</VZButton>}>
          {say('未发送：网络已断开。', 'Not sent: the connection was lost.')}
        </Notice>
        <ProgressBar label={say('上传', 'Upload')} percent={60} />
        <ProgressBar label={say('准备中', 'Preparing')} />
        <Line>
          <Spinner size="sm" />
          <Spinner />
          <Spinner size="lg" label={say('加载中', 'Loading')} />
        </Line>
      </Sample>
      <Sample title={say('没有内容、出错', 'Empty, error')}>
        <EmptyState
          icon={<Bookmark />}
          title={say('还没有收藏', 'Nothing saved yet')}
          description={say(
            '在消息的菜单里选“收藏”，就会出现在这里。',
            'Choose Save in a message’s menu to keep it here.',
          )}
        />
        <EmptyState
          error
          icon={<CloudOff />}
          title={say('成员未能加载', 'Members didn’t load')}
          description={say('网络已断开。', 'The connection was lost.')}
          action={<VZButton>{say('重试', 'Retry')}</VZButton>}
        />
        <ErrorBoundary moduleName={say('成员', 'Members')}>
          <Fragile />
        </ErrorBoundary>
      </Sample>
    </>
  );
}

/**
 * Has to be a component of its own below ErrorBoundary, since a boundary catches only what its
 * descendants throw. Thrown in StatusExamples itself, the error would go past it and take all the
 * samples along.
 */
function Fragile() {
  const say = useSay();
  const [broken, setBroken] = useState(false);
  // Thrown while rendering, because React's boundaries don't catch errors from event handlers. The
  // click therefore only sets the state, and the render that follows fails. Once the boundary has
  // removed this component its state is gone, so a fresh mount starts unbroken.
  if (broken) throw new Error(say('这是一个示例错误。', 'This error is an example.'));
  return (
    <Line>
      <VZButton onClick={() => setBroken(true)}>{say('让这一块出错', 'Break this part')}</VZButton>
    </Line>
  );
}
