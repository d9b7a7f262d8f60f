/** The spoken request to read the sample aloud, in the language that the user is about to speak. */
import { type Locale, ownMessage } from '@/locales'

/** The languages that have a catalogue and a recorded narration. */
export const READ_ALOUD_LOCALES: Readonly<Partial<Record<string, Locale>>> = {
  en: 'en-US',
  zh: 'zh-CN',
  'zh-TW': 'zh-TW',
  ja: 'ja-JP',
  ko: 'ko-KR',
  de: 'de-DE',
  fr: 'fr-FR',
  es: 'es-ES',
  it: 'it-IT',
  pt: 'pt-PT',
  ru: 'ru-RU',
}

export const READ_ALOUD_PROMPTS: Readonly<Partial<Record<string, string>>> = {
  yue: '請大聲讀出呢一頁嘅文字。會議即時翻譯會自動開始。',
  ar: 'يرجى قراءة النص في هذه الصفحة بصوت عالٍ. ستبدأ الترجمة الفورية للاجتماع تلقائيًا.',
  af: 'Lees asseblief die teks op hierdie bladsy hardop. Die intydse vertaling van die vergadering sal outomaties begin.',
  az: 'Zəhmət olmasa, bu səhifədəki mətni ucadan oxuyun. Görüşün real vaxtda tərcüməsi avtomatik başlayacaq.',
  be: 'Калі ласка, прачытайце ўслых тэкст на гэтай старонцы. Пераклад сустрэчы ў рэальным часе пачнецца аўтаматычна.',
  bg: 'Моля, прочетете на глас текста на тази страница. Преводът на срещата в реално време ще започне автоматично.',
  bn: 'অনুগ্রহ করে এই পৃষ্ঠার লেখাটি জোরে পড়ুন। মিটিংয়ের রিয়েল-টাইম অনুবাদ স্বয়ংক্রিয়ভাবে শুরু হবে।',
  bs: 'Molimo pročitajte naglas tekst na ovoj stranici. Prevođenje sastanka u stvarnom vremenu počet će automatski.',
  ca: 'Llegiu en veu alta el text d’aquesta pàgina. La traducció de la reunió en temps real començarà automàticament.',
  cs: 'Přečtěte prosím nahlas text na této stránce. Překlad schůzky v reálném čase se spustí automaticky.',
  cy: 'Darllenwch y testun ar y dudalen hon yn uchel. Bydd cyfieithu amser real y cyfarfod yn dechrau’n awtomatig.',
  da: 'Læs venligst teksten på denne side højt. Oversættelsen af mødet i realtid starter automatisk.',
  el: 'Διαβάστε δυνατά το κείμενο αυτής της σελίδας. Η μετάφραση της σύσκεψης σε πραγματικό χρόνο θα ξεκινήσει αυτόματα.',
  et: 'Palun lugege selle lehe tekst valjusti ette. Koosoleku reaalajas tõlge algab automaatselt.',
  eu: 'Irakurri ozen orri honetako testua. Bileraren denbora errealeko itzulpena automatikoki hasiko da.',
  fa: 'لطفاً متن این صفحه را با صدای بلند بخوانید. ترجمهٔ هم\u200Cزمان جلسه به\u200Cطور خودکار آغاز می\u200Cشود.',
  fi: 'Lue tämän sivun teksti ääneen. Kokouksen reaaliaikainen käännös alkaa automaattisesti.',
  gl: 'Le en voz alta o texto desta páxina. A tradución da reunión en tempo real comezará automaticamente.',
  gu: 'કૃપા કરીને આ પૃષ્ઠ પરનું લખાણ મોટેથી વાંચો. મીટિંગનો રીઅલ-ટાઇમ અનુવાદ આપમેળે શરૂ થશે.',
  he: 'נא לקרוא בקול את הטקסט שבדף זה. תרגום הפגישה בזמן אמת יתחיל באופן אוטומטי.',
  hi: 'कृपया इस पृष्ठ का पाठ ज़ोर से पढ़ें। मीटिंग का रीयल-टाइम अनुवाद अपने आप शुरू हो जाएगा।',
  hr: 'Pročitajte naglas tekst na ovoj stranici. Prevođenje sastanka u stvarnom vremenu započet će automatski.',
  hu: 'Kérjük, olvassa fel hangosan az oldalon lévő szöveget. A megbeszélés valós idejű fordítása automatikusan elindul.',
  id: 'Silakan bacakan teks di halaman ini dengan lantang. Terjemahan rapat secara langsung akan dimulai otomatis.',
  kk: 'Осы беттегі мәтінді дауыстап оқыңыз. Кездесудің нақты уақыттағы аудармасы автоматты түрде басталады.',
  kn: 'ದಯವಿಟ್ಟು ಈ ಪುಟದಲ್ಲಿರುವ ಪಠ್ಯವನ್ನು ಗಟ್ಟಿಯಾಗಿ ಓದಿ. ಸಭೆಯ ನೈಜ ಸಮಯದ ಅನುವಾದವು ಸ್ವಯಂಚಾಲಿತವಾಗಿ ಪ್ರಾರಂಭವಾಗುತ್ತದೆ.',
  lt: 'Garsiai perskaitykite šio puslapio tekstą. Susitikimo vertimas realiuoju laiku prasidės automatiškai.',
  lv: 'Lūdzu, skaļi nolasiet šīs lapas tekstu. Sanāksmes tulkošana reāllaikā sāksies automātiski.',
  mk: 'Ве молиме прочитајте го гласно текстот на оваа страница. Преводот на состанокот во реално време ќе започне автоматски.',
  ml: 'ദയവായി ഈ പേജിലെ വാചകം ഉറക്കെ വായിക്കുക. മീറ്റിംഗിന്റെ തത്സമയ വിവർത്തനം സ്വയമേവ ആരംഭിക്കും.',
  mr: 'कृपया या पानावरील मजकूर मोठ्याने वाचा. बैठकीचे रिअल-टाइम भाषांतर आपोआप सुरू होईल.',
  ms: 'Sila baca teks pada halaman ini dengan kuat. Terjemahan mesyuarat masa nyata akan bermula secara automatik.',
  nl: 'Lees de tekst op deze pagina hardop voor. De realtime vertaling van de vergadering start automatisch.',
  no: 'Les teksten på denne siden høyt. Sanntidsoversettelsen av møtet starter automatisk.',
  pa: 'ਕਿਰਪਾ ਕਰਕੇ ਇਸ ਪੰਨੇ ਦੀ ਲਿਖਤ ਉੱਚੀ ਆਵਾਜ਼ ਵਿੱਚ ਪੜ੍ਹੋ। ਮੀਟਿੰਗ ਦਾ ਰੀਅਲ-ਟਾਈਮ ਅਨੁਵਾਦ ਆਪਣੇ ਆਪ ਸ਼ੁਰੂ ਹੋ ਜਾਵੇਗਾ।',
  pl: 'Przeczytaj na głos tekst na tej stronie. Tłumaczenie spotkania w czasie rzeczywistym rozpocznie się automatycznie.',
  ro: 'Citiți cu voce tare textul de pe această pagină. Traducerea în timp real a ședinței va începe automat.',
  sk: 'Prečítajte nahlas text na tejto stránke. Preklad stretnutia v reálnom čase sa spustí automaticky.',
  sl: 'Na glas preberite besedilo na tej strani. Sprotno prevajanje sestanka se bo začelo samodejno.',
  sq: 'Ju lutemi, lexoni me zë tekstin në këtë faqe. Përkthimi i takimit në kohë reale do të fillojë automatikisht.',
  sr: 'Прочитајте наглас текст на овој страници. Превођење састанка у реалном времену почеће аутоматски.',
  sv: 'Läs texten på den här sidan högt. Realtidsöversättningen av mötet startar automatiskt.',
  sw: 'Tafadhali soma kwa sauti maandishi yaliyo kwenye ukurasa huu. Tafsiri ya papo hapo ya mkutano itaanza kiotomatiki.',
  ta: 'இந்தப் பக்கத்தில் உள்ள உரையைச் சத்தமாகப் படிக்கவும். கூட்டத்தின் நிகழ்நேர மொழிபெயர்ப்பு தானாகத் தொடங்கும்.',
  te: 'దయచేసి ఈ పేజీలోని వచనాన్ని బిగ్గరగా చదవండి. సమావేశం యొక్క నిజ-సమయ అనువాదం స్వయంచాలకంగా ప్రారంభమవుతుంది.',
  th: 'โปรดอ่านออกเสียงข้อความในหน้านี้ การแปลการประชุมแบบเรียลไทม์จะเริ่มโดยอัตโนมัติ',
  tl: 'Pakibasa nang malakas ang teksto sa pahinang ito. Awtomatikong magsisimula ang real-time na pagsasalin ng pulong.',
  tr: 'Lütfen bu sayfadaki metni yüksek sesle okuyun. Gerçek zamanlı toplantı çevirisi otomatik olarak başlayacaktır.',
  uk: 'Будь ласка, прочитайте вголос текст на цій сторінці. Переклад зустрічі в реальному часі почнеться автоматично.',
  ur: 'براہ کرم اس صفحے کا متن بلند آواز سے پڑھیں۔ میٹنگ کا فوری ترجمہ خود بخود شروع ہو جائے گا۔',
  vi: 'Vui lòng đọc to văn bản trên trang này. Bản dịch cuộc họp theo thời gian thực sẽ tự động bắt đầu.',
}

/** A catalogue's prompt is there once `loadLocale` has brought that language in. */
export function getReadAloudPrompt(language: string): string | undefined {
  // The code is matched as it stands, without any normalising: `zh` gives `zh-CN` and `zh-TW`
  // gives itself, but `en-US` is no key of the table and finds nothing, since the key is `en`.
  // Callers must pass the language code of the onboarding, not a locale. For `yue` there is no
  // entry either, so Cantonese takes its text from the table of prompts and not from a Chinese
  // catalogue.
  const locale = READ_ALOUD_LOCALES[language]
  // A language without a catalogue has its text in the bundle, so the prompt is there at once and
  // needs no loading. For `nl` this returns the Dutch sentence. A code that is in neither table
  // gives undefined, not an English text, so the caller has to cope with a language that has no
  // prompt.
  if (!locale) return READ_ALOUD_PROMPTS[language]
  // For `ja` this asks the `ja-JP` catalogue for its own message, whatever language the interface
  // is in. When there is none, the null becomes undefined, so callers have a single value to test
  // for both kinds of language. There is no fallback to `READ_ALOUD_PROMPTS` here, and an
  // undefined result may change to a text later, once the catalogue is loaded; don't store it as
  // final.
  return ownMessage('onboarding.translation.voiceGuide', locale) ?? undefined
}
