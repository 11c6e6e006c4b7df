// save-print.js ADDRESS NAME: opens the address on each phone and saves the first print there, into the folder NAME-PHONE.
// Leaves a picture of the page and of the print beside it. All names lead to this machine.
const fs = require('fs');
const phones = require('./phones.js');
const [address, name] = process.argv.slice(2);

phones.run(phones.onEachPhone({rules: 'MAP * 127.0.0.1'}, async phone => {
    const {page} = phone, folder = `${process.cwd()}/${name}-${phone.name}`;
    fs.rmSync(folder, {recursive: true, force: true});
    fs.mkdirSync(folder);
    const line = await page.target().createCDPSession();
    await line.send('Page.setDownloadBehavior', {behavior: 'allow', downloadPath: folder});

    // A print that is still on its way to the cloud comes before long.
    const end = Date.now() + 120000;
    do {
        await page.goto(address);
    } while (!await page.$('.photo') && Date.now() < end);
    if (await page.$eval('.viewer', viewer => viewer.hidden)) { // the code on a print has opened it already
        await phone.untilPictures(1);
        await page.screenshot({path: folder + '-page.png'});
        await phone.tap('.photo');
    }
    await phone.until(() => document.querySelector('.viewer .hint').innerText.startsWith('长按照片'));
    await page.screenshot({path: folder + '-print.png'});
    await phone.tap('.viewer .save');
    while (!fs.readdirSync(folder).some(file => !file.endsWith('.crdownload'))) {
        if (Date.now() > end) throw Error('nothing was saved');
        await new Promise(resolve => setTimeout(resolve, 50));
    }
}));
