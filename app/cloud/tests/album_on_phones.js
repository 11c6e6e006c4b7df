// album_on_phones.js ADDRESS: two phones in WeChat look at the event at this address, as behind the code on a table: 1,000
// photos in sessions of 8, the first of which has no thumbnail. Leaves pictures of what they show.
const assert = require('assert');
const phones = require('../../../testing/phones/phones.js');
const [address] = process.argv.slice(2);

async function scrollDown(phone) {
    await phone.page.evaluate(() => scrollTo(0, document.documentElement.scrollHeight));
    await phone.until(() => document.querySelector('section:last-child img.there'));
}

// An iPhone that has stayed at iOS 11 can't say what is in view.
async function scrollOnOldIPhone(phone) {
    await phone.page.evaluateOnNewDocument(() => { delete window.IntersectionObserver; });
    await phone.page.goto(address);
    await phone.untilPictures(12);
    assert(phone.fetched('/t/').length < 40, 'only what is in view');
    await scrollDown(phone);
    assert(phone.fetched('/t/').length < 80, 'nothing between');
    assert.deepEqual(phone.errors, []);
}

async function look(phone) {
    const {page} = phone;
    const picture = name => page.screenshot({path: `album-${name}-${phone.name}.png`});
    await page.goto(address);
    await phone.untilPictures(12);
    await picture('event');
    assert.equal(await phone.text('.head p'), '125 场拍摄 · 1000 张电子版照片');
    const title = await page.$eval('.head h2', title => title.getBoundingClientRect().toJSON());
    assert.deepEqual([title.left, title.height], [14, 40], 'two lines, with air before them');
    assert(phone.fetched('/t/').length < 40, 'only what is in view');
    assert.equal(phone.fetched('/p/').length, 1, 'the photo without a thumbnail');

    // Nothing moves when the cards far below come into view and get their pictures.
    const height = () => page.evaluate(() => document.documentElement.scrollHeight);
    const before = await height();
    await scrollDown(phone);
    assert.equal(await height(), before);
    await page.evaluate(() => scrollTo(0, 0));

    // What a finger is held on is the file itself, and nothing keeps the phone from offering to save it.
    await phone.tap('.photo:nth-child(2)');
    await phone.until(() => document.querySelector('.viewer .hint').innerText === '长按照片，即可保存到手机');
    await picture('viewer');
    const shown = () => page.$eval('.viewer .image', image => image.src);
    const second = await shown();
    assert(second.includes('/p/'), second);
    assert.equal(await page.$eval('.viewer .image', image =>
        ['touchstart', 'touchend', 'contextmenu'].every(name => image.dispatchEvent(Object.assign(
            new Event(name, {bubbles: true, cancelable: true}), {touches: [{}], changedTouches: [{}]})))), true);

    // The last photo comes before the first one.
    await phone.tap('.viewer .previous');
    await phone.tap('.viewer .previous');
    assert((await phone.text('.viewer .position')).endsWith('· 1000/1000'));
    await phone.tap('.viewer .next');
    await phone.tap('.viewer .next');
    assert.equal(await shown(), second);

    await page.evaluate(() => history.back()); // as the phone's own button does
    await phone.until(() => document.querySelector('.viewer').hidden);
    assert.equal(page.url(), address);
    await phone.tap('.section a');
    assert((await phone.text('.outside')).includes('在浏览器打开'));
    await picture('archive');
    assert.deepEqual(phone.errors, []);
}

phones.run(phones.onEachPhone({isWeChat: true}, look).then(() => phones.onPhone('old', {}, scrollOnOldIPhone)));
