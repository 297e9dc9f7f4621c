import { escapeHtml, pageLanguage, type PageLanguage } from '../pages/page';

interface Document {
  title: string;
  /** Heading and text of each section; an empty heading belongs to the introduction. */
  sections: [heading: string, text: string][];
}

const DOCUMENTS = {
  userAgreement: {
    en: {
      title: 'Orvane User Agreement',
      sections: [
        ['', 'You are using Orvane with its local service, a program that runs on this computer only.'],
        ['What you can expect', 'The service connects the people who use Orvane on this computer: chats, meetings and lessons. It is meant for trying and developing Orvane, and comes without any guarantee.'],
        ['What we ask of you', 'Treat the others as you would like to be treated, and share only what is yours to share.'],
        ['When it ends', 'Sign out whenever you like. Deleting the service’s data folder deletes every account in it.'],
      ],
    },
    zh: {
      title: 'Orvane 用户协议',
      sections: [
        ['', '您正在通过本地服务使用 Orvane。该服务只在这台电脑上运行。'],
        ['您可以期待什么', '本服务连接在这台电脑上使用 Orvane 的人：聊天、会议和课堂。它用于试用和开发 Orvane，不提供任何担保。'],
        ['我们对您的请求', '请以您希望被对待的方式对待他人，只分享您有权分享的内容。'],
        ['如何结束', '您可以随时退出登录。删除服务的数据文件夹会删除其中的所有帐号。'],
      ],
    },
    ar: {
      title: 'اتفاقية مستخدم Orvane',
      sections: [
        ['', 'أنت تستخدم Orvane مع خدمته المحلية، وهي برنامج يعمل على هذا الكمبيوتر فقط.'],
        ['ما يمكنك توقعه', 'تربط الخدمة بين مستخدمي Orvane على هذا الكمبيوتر: الدردشات والاجتماعات والدروس. وهي مخصصة لتجربة Orvane وتطويره، وتُقدَّم دون أي ضمان.'],
        ['ما نطلبه منك', 'عامل الآخرين كما تحب أن يعاملوك، ولا تشارك إلا ما يحق لك مشاركته.'],
        ['متى تنتهي', 'يمكنك تسجيل الخروج متى شئت. ويؤدي حذف مجلد بيانات الخدمة إلى حذف كل الحسابات فيه.'],
      ],
    },
  },
  privacyStatement: {
    en: {
      title: 'Statement About Orvane and Privacy',
      sections: [
        ['', 'The local service keeps everything on this computer and sends nothing anywhere else.'],
        ['What it keeps', 'Your account name, the name that others see, your country, your friends and groups, the agreements you accepted, and what you send to others. Your password is stored only as a hash.'],
        ['Who can see it', 'The people you write to see your name and your messages. Whoever can read the service’s data folder on this computer can read what is in it.'],
        ['Your choice', 'You can switch usage reports off in the settings. Delete the data folder to delete everything.'],
      ],
    },
    zh: {
      title: '关于 Orvane 与隐私的声明',
      sections: [
        ['', '本地服务将所有数据保存在这台电脑上，不会发送到其他任何地方。'],
        ['保存的内容', '您的帐号、他人看到的名字、您所在的国家/地区、您的好友和群组、您同意的协议，以及您发送给他人的内容。密码仅以哈希形式保存。'],
        ['谁能看到', '与您联系的人能看到您的名字和消息。能读取这台电脑上服务数据文件夹的人，可以读取其中的内容。'],
        ['您的选择', '您可以在设置中关闭使用情况报告。删除数据文件夹即可删除全部数据。'],
      ],
    },
    ar: {
      title: 'بيان حول Orvane والخصوصية',
      sections: [
        ['', 'تحتفظ الخدمة المحلية بكل شيء على هذا الكمبيوتر ولا ترسل شيئًا إلى أي مكان آخر.'],
        ['ما تحتفظ به', 'اسم حسابك، والاسم الذي يراه الآخرون، وبلدك، وأصدقاؤك ومجموعاتك، والاتفاقيات التي وافقت عليها، وما ترسله إلى الآخرين. ولا تُخزَّن كلمة مرورك إلا كبصمة مشفرة.'],
        ['من يمكنه رؤيتها', 'يرى من تراسلهم اسمك ورسائلك. ومن يستطيع قراءة مجلد بيانات الخدمة على هذا الكمبيوتر يستطيع قراءة ما فيه.'],
        ['خيارك', 'يمكنك إيقاف تقارير الاستخدام من الإعدادات. احذف مجلد البيانات لحذف كل شيء.'],
      ],
    },
  },
  tutorAgreement: {
    en: {
      title: 'Orvane Online Classroom Agreement',
      sections: [
        ['', 'You are about to teach with Orvane’s local service, to people who use it on this computer.'],
        ['What you can expect', 'You can make classes, plan courses and teach live lessons. On trial, the number of people in a lesson and the days are limited.'],
        ['What we ask of you', 'Teach only what you know, be there when your lesson begins, and protect whoever learns from you.'],
        ['Your documents', 'Pictures of your ID card and certificates are checked and not kept.'],
      ],
    },
    zh: {
      title: 'Orvane 在线课堂协议',
      sections: [
        ['', '您即将通过 Orvane 的本地服务，为在这台电脑上使用它的人授课。'],
        ['您可以期待什么', '您可以创建班级、安排课程并进行直播授课。试用期间，课堂人数和天数有限制。'],
        ['我们对您的请求', '只教授您了解的内容，准时上课，并保护向您学习的人。'],
        ['您的证件', '身份证和证书的图片仅用于核验，不会保存。'],
      ],
    },
    ar: {
      title: 'اتفاقية الفصل الدراسي عبر الإنترنت من Orvane',
      sections: [
        ['', 'أنت على وشك التدريس عبر خدمة Orvane المحلية لمن يستخدمونها على هذا الكمبيوتر.'],
        ['ما يمكنك توقعه', 'يمكنك إنشاء الصفوف وتخطيط الدورات وتقديم دروس مباشرة. وخلال الفترة التجريبية يكون عدد الأشخاص في الدرس وعدد الأيام محدودًا.'],
        ['ما نطلبه منك', 'درّس ما تعرفه فقط، واحضر عند بدء درسك، واحمِ من يتعلمون منك.'],
        ['مستنداتك', 'تُفحص صور بطاقة هويتك وشهاداتك ولا يُحتفظ بها.'],
      ],
    },
  },
  centre: {
    en: {
      title: 'Account centre',
      sections: [
        ['', 'Your account lives in Orvane’s local service on this computer.'],
        ['Your name', 'To change the name that others see, open the card behind your picture in Orvane.'],
        ['Your password', 'It can’t be changed here. If you have forgotten it, create another account on the sign-in page.'],
      ],
    },
    zh: {
      title: '帐号中心',
      sections: [
        ['', '您的帐号保存在这台电脑上的 Orvane 本地服务中。'],
        ['您的名字', '如需更改他人看到的名字，请在 Orvane 中点击您的头像打开名片。'],
        ['您的密码', '无法在此更改密码。如果忘记了密码，请在登录页面创建另一个帐号。'],
      ],
    },
    ar: {
      title: 'مركز الحساب',
      sections: [
        ['', 'حسابك محفوظ في خدمة Orvane المحلية على هذا الكمبيوتر.'],
        ['اسمك', 'لتغيير الاسم الذي يراه الآخرون، افتح البطاقة خلف صورتك في Orvane.'],
        ['كلمة مرورك', 'لا يمكن تغييرها هنا. إذا نسيتها، فأنشئ حسابًا آخر في صفحة تسجيل الدخول.'],
      ],
    },
  },
  introduction: {
    en: {
      title: 'What Orvane can do',
      sections: [
        ['Messages', 'Write to your friends and groups, and send pictures and files.'],
        ['Meetings', 'Meet with sound and picture, and share your screen.'],
        ['Lessons', 'Teach a class or follow one.'],
      ],
    },
    zh: {
      title: 'Orvane 功能介绍',
      sections: [
        ['消息', '给好友和群组写消息，发送图片和文件。'],
        ['会议', '通过音视频开会，并共享屏幕。'],
        ['课堂', '给班级授课，或参加课程。'],
      ],
    },
    ar: {
      title: 'ما يمكن أن يفعله Orvane',
      sections: [
        ['الرسائل', 'راسل أصدقاءك ومجموعاتك، وأرسل الصور والملفات.'],
        ['الاجتماعات', 'اجتمع بالصوت والصورة، وشارك شاشتك.'],
        ['الدروس', 'درّس صفًا أو تابع درسًا.'],
      ],
    },
  },
} satisfies Record<string, Record<PageLanguage, Document>>;

export type DocumentName = keyof typeof DOCUMENTS;

export function documentTitle(name: DocumentName, language: unknown): string {
  return DOCUMENTS[name][pageLanguage(language)].title;
}

/** For `sendPage`. */
export function documentPage(name: DocumentName, code: unknown) {
  const language = pageLanguage(code);
  const { title, sections }: Document = DOCUMENTS[name][language];
  const parts = sections.map(
    ([heading, text]) => `${heading && `<h2>${escapeHtml(heading)}</h2>`}<p>${escapeHtml(text)}</p>`,
  );
  return { language, title, body: `<main class="text"><h1>${escapeHtml(title)}</h1>${parts.join('\n')}</main>` };
}
